/*
 * Checks the two counting steps against a test database, then the whole job as a separate process.
 * The first two tests call a step directly and compare its UpdateCounts and the rows that it
 * leaves. The last one makes the job fail by renaming a table and expects it to recover without a
 * restart.
 */
#include <gtest/gtest.h>

#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"
#include "service/job/deprecated/usage_stats_job/tasks/tasks.h"
#include "tests/testing/eventually.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"

using namespace std::chrono_literals;

TEST(UsageCounts, CountTheFilesOfOneDayPerWeight) {
  TestDatabase db;
  db.insert("model_weights", {{"token", "weight_a"}, {"maybe_migration_old_model_token", "old_a"}});
  auto add_file = [&](std::string_view origin, std::string_view created_at) {
    db.insert("media_files", {{"maybe_origin_model_token", origin}, {"created_at", created_at}});
  };
  // One second before the day starts, so this file isn't counted, while the next one at midnight
  // is.
  add_file("weight_a", "2001-02-02 23:59:59");
  add_file("weight_a", "2001-02-03 00:00:00");
  // A file under the old token counts for weight_a too. With the one at midnight this makes 2.
  add_file("old_a", "2001-02-03 23:59:59");
  add_file("weight_a", "2001-02-04 00:00:00");
  add_file("no such weight", "2001-02-03 12:00:00");

  Date day = 2001y / 2 / 3;
  auto stored_count = [&] {
    struct Row {
      uint64_t usage_count;
    };
    return must(Transactor(db).fetch_one<Row>("SELECT usage_count FROM model_weight_usage_counts")).usage_count;
  };
  EXPECT_EQ(must(update_usage_counts_on(db, day)), (UpdateCounts{.updated = 1}));
  EXPECT_EQ(stored_count(), 2u);
  // The stored 2 equals the new count of 2, so nothing is written.
  EXPECT_EQ(must(update_usage_counts_on(db, day)), (UpdateCounts{.skipped_no_op = 1}));
  add_file("weight_a", "2001-02-03 12:00:00");
  EXPECT_EQ(must(update_usage_counts_on(db, day)), (UpdateCounts{.updated = 1}));
  EXPECT_EQ(stored_count(), 3u);
}

TEST(UsageCounts, AddUpToTheTotalOfEachWeight) {
  TestDatabase db;
  for (auto token : {"weight_a", "weight_b", "weight_c"})
    db.insert("model_weights", {{"token", token}, {"cached_usage_count", 5}, {"updated_at", "2001-01-01 00:00:00"}});
  auto count = [&](const char* token, Date day, uint64_t uses) {
    must(mysql_queries::upsert_model_weight_usage_count_for_date(db, ModelWeightToken(token), day, uses));
  };
  // weight_a adds up to 4 + 5 = 9 and is updated, weight_b equals its cached 5, and weight_c has
  // no daily counts, so each kind of result occurs once.
  count("weight_a", 2001y / 2 / 3, 4);
  count("weight_a", 2001y / 2 / 5, 3);
  count("weight_a", 2001y / 2 / 5, 5);  // replaces the 3
  count("weight_b", 2001y / 2 / 3, 5);

  UpdateCounts one_of_each{.skipped_sparse = 1, .skipped_no_op = 1, .updated = 1};
  EXPECT_EQ(must(update_cached_usage_counts(db)), one_of_each);
  struct Row {
    uint64_t cached_usage_count;
    DateTime updated_at;
  };
  auto rows = must(Transactor(db).fetch_all<Row>(R"(
      SELECT cached_usage_count, updated_at FROM model_weights ORDER BY token)"));
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_EQ(rows[0].cached_usage_count, 9u);
  // Writing the cached count must leave updated_at as it was inserted.
  EXPECT_EQ(format_rfc3339(rows[0].updated_at), "2001-01-01T00:00:00Z");
  EXPECT_EQ(rows[2].cached_usage_count, 5u);
}

TEST(UsageStatsJob, CountsTheDaysAroundTodayAndContinuesAfterAFailure) {
  TestDatabase db;
  db.insert("model_weights", {{"token", "weight_a"}});
  // This day is far outside the range that the job recounts, but it belongs to the total: 4 + 3
  // files = 7.
  must(mysql_queries::upsert_model_weight_usage_count_for_date(db, ModelWeightToken("weight_a"), 2001y / 2 / 3, 4));
  for (int days : {-4, -1, 0, 2, 5})  // three of them are counted, even if midnight passes during the test
    db.insert("media_files", {{"maybe_origin_model_token", "weight_a"},
                              {"created_at", DateTime(utc_now() + std::chrono::days(days))}});

  // Without the table the passes fail, until it gets its name back below.
  must(Transactor(db).execute("RENAME TABLE model_weight_usage_counts TO elsewhere"));
  RunningProgram job(
      "usage_stats_job",
      {{"MYSQL_URL", db.url()}, {"BETWEEN_JOB_BATCH_WAIT_MILLIS", "20"}, {"BETWEEN_ERROR_WAIT_MILLIS", "20"}});
  EXPECT_TRUE(job.wait_for_log("error: ")) << job.log();
  must(Transactor(db).execute("RENAME TABLE elsewhere TO model_weight_usage_counts"));

  auto total = [&] { return must(Transactor(db).fetch_one<uint64_t>("SELECT cached_usage_count FROM model_weights")); };
  // The total can grow day by day, so this waits for at least 7; the exact value is checked once
  // the job has stopped.
  EXPECT_TRUE(eventually([&] { return total() >= 7; })) << job.log();
  EXPECT_EQ(job.stop(), 0);
  EXPECT_EQ(total(), 7u);
}
