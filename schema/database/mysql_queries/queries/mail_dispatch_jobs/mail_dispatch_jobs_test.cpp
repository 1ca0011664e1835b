/*
 * Inserts a job with arguments and a routing tag and then one with neither, and compares the
 * stored columns with the expected ones.
 */
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/mail_dispatch_jobs.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {

TEST(MailDispatchJobs, AreStoredAsPendingWithTheirArguments) {
  TestDatabase db;
  // The tag has 34 bytes: a space, 31 letters and an umlaut of two bytes. Trimming leaves 33. A
  // cut at 32 would split the umlaut, so it is dropped whole and 31 letters remain.
  InsertMailDispatchJobArgs job{.uuid_idempotency_token = "u",
                                .destination_email_address = "ann@example.org",
                                .email_category = EmailCategory::PasswordReset,
                                .maybe_email_args = MailDispatchJobArgs{EmailJobPasswordResetArgs{"key"}},
                                .ietf_language_tag = "en-US",
                                .ietf_primary_language_subtag = "en",
                                .maybe_creator_ip_address = "::1",
                                .maybe_routing_tag = " " + std::string(31, 'a') + "ä"};
  auto row = [&](const MailDispatchJobToken& token) {
    return must(Transactor(db).fetch_one<std::string>(
        "SELECT JSON_ARRAY(status, email_category, destination_email_address, maybe_email_args, maybe_routing_tag)"
        " FROM mail_dispatch_jobs WHERE token = ?",
        token));
  };
  // The arguments are stored as JSON text, so their quotes are escaped inside the array. They are
  // passed to fmt as a value, because their braces would otherwise be read as placeholders.
  EXPECT_EQ(row(must(insert_mail_dispatch_job(db, job))),
            fmt::format(R"(["pending", "password_reset", "ann@example.org", "{}", "{}"])",
                        R"({\"a\":{\"Pr\":{\"k\":\"key\"}}})", std::string(31, 'a')));
  job.email_category = EmailCategory::Welcome;
  job.maybe_email_args.reset();
  job.maybe_routing_tag.reset();
  // A null without quotes shows that the columns are NULL, and don't hold the text "null".
  EXPECT_EQ(row(must(insert_mail_dispatch_job(db, job))), R"(["pending", "welcome", "ann@example.org", null, null])");
}

}  // namespace mysql_queries
