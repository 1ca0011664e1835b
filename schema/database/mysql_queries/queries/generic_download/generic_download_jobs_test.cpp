/*
 * Follows one download job through the database: its insertion, a refused repetition, and its
 * status before and after a result is stored. The steps build on each other and share one table.
 */
#include "schema/database/mysql_queries/queries/generic_download/generic_download_jobs.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

TEST(GenericDownloadJobs, ArePendingUntilAWorkerIsDone) {
  TestDatabase db;
  NewGenericDownloadJob job{.uuid_idempotency_token = "uuid_1",
                            .download_type = GenericDownloadType::RvcV2,
                            .download_url = "https://example.com/x",
                            .title = "A voice",
                            .creator_user_token = UserToken("user_ann"),
                            .creator_ip_address = "10.0.0.1",
                            .creator_set_visibility = Visibility::Hidden};
  auto id = must(insert_generic_download_job(db, job));
  // CONCAT_WS leaves out NULLs, so a value that wasn't stored would shorten the text and fail the
  // comparison. The text also shows how enumerations are stored, such as rvc_v2 for RvcV2.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(R"(
      SELECT CONCAT_WS(' ', uuid_idempotency_token, download_type, download_url, title, creator_user_token,
                       creator_ip_address, creator_set_visibility)
      FROM generic_download_jobs
      WHERE id = ?)",
                                                       id)),
            "uuid_1 rvc_v2 https://example.com/x A voice user_ann 10.0.0.1 hidden");
  auto again = job;
  // The new job token leaves the idempotency token as the reason why the insertion is refused.
  again.token = DownloadJobToken::generate();
  EXPECT_TRUE(insert_generic_download_job(db, again).error().is_idempotency_duplicate());

  auto status = must(get_generic_download_job_status(db, job.token));
  ASSERT_TRUE(status);
  EXPECT_EQ(status->status, "pending");
  EXPECT_EQ(status->maybe_downloaded_entity_token, std::nullopt);
  // Takes the place of the worker. The update needs no WHERE, because the refused insertion left a
  // single row in the table.
  must(Transactor(db).execute(R"(
      UPDATE generic_download_jobs
      SET on_success_downloaded_entity_token = 'weight_1', on_success_downloaded_entity_type = 'rvc_v2')"));
  status = must(get_generic_download_job_status(db, job.token));
  EXPECT_EQ(status->maybe_downloaded_entity_token, "weight_1");
  EXPECT_EQ(status->maybe_downloaded_entity_type, "rvc_v2");
  EXPECT_FALSE(must(get_generic_download_job_status(db, DownloadJobToken("jdown_none"))));
}

}  // namespace
}  // namespace mysql_queries
