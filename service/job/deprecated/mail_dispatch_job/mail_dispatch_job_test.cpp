#include <gmock/gmock.h>

#include "lib/bootstrap/bootstrap.h"
#include "lib/encoding/base64.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/dispatching.h"
#include "tests/testing/eventually.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"
#include "tests/testing/running_program.h"
#include "tests/testing/smtp_stand_in.h"

using namespace mysql_queries;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

class MailDispatchJob : public testing::Test {
 protected:
  TestDatabase db;
  SmtpStandIn relay;

  // The other settings are appended, so an overridden name occurs twice. The tests rely on the
  // later entry taking effect.
  Settings settings(const Settings& others = {}) const {
    Settings all{{"MYSQL_URL", db.url()},
                 {"SMTP_RELAY", "localhost"},
                 {"SMTP_PORT", std::to_string(relay.port())},
                 {"SMTP_CA_FILE", relay.certificate_file()},
                 {"SMTP_USERNAME", "mailer"},
                 {"SMTP_PASSWORD", "secret"},
                 {"MURMELA_EMAIL_SENDER", "Murmela <help@example.com>"},
                 {"MURMELA_WEBSITE_URL", "https://voices.example.com"}};
    all.insert(all.end(), others.begin(), others.end());
    return all;
  }

  // Adds a job that would be sent successfully, so a test only has to name the columns that matter
  // to it. A column given as std::nullopt is stored as null instead of getting its default.
  uint64_t add_job(Columns columns = {}) const {
    return db.insert("mail_dispatch_jobs",
                     with_defaults(std::move(columns), {{"status", "pending"},
                                                        {"destination_email_address", "Ann <ann@example.com>"},
                                                        {"email_category", "password_reset"},
                                                        {"maybe_email_args", R"({"a":{"Pr":{"k":"k3y"}}})"}}));
  }

  struct Row {
    std::string status, reason;
    int attempt_count;
    // Whether retry_at is still in the future by the database's clock. Without a retry_at, it is
    // false.
    bool is_put_off;
    std::optional<std::string> assigned_worker;
    std::optional<DateTime> first_started_at, successfully_completed_at;
  };
  Row row(uint64_t id) const {
    return must(Transactor(db).fetch_one<Row>(R"(
        SELECT *, COALESCE(internal_debugging_failure_reason, '') AS reason, COALESCE(retry_at > NOW(), 0) AS is_put_off
        FROM mail_dispatch_jobs
        WHERE id = ?)",
                                              id));
  }
  // Waits until the job is neither pending nor started. For a job that was added as
  // attempt_failed, this returns at once, so it can't be used to wait for a further attempt.
  Row finished(uint64_t id) const {
    EXPECT_TRUE(eventually([&] { return row(id).status != "pending" && row(id).status != "started"; }));
    return row(id);
  }
};

// The body follows the first blank line and is encoded as base64 in several lines. The line breaks
// are removed and the two special characters replaced, because the decoder expects the URL-safe
// alphabet: "a+b/" becomes "a-b_".
static std::string body_of(const ReceivedMail& mail) {
  auto encoded = mail.text.substr(mail.text.find("\n\n"));
  std::erase(encoded, '\n');
  std::ranges::replace(encoded, '+', '-');
  std::ranges::replace(encoded, '/', '_');
  return base64url_decode(encoded).value();
}

TEST_F(MailDispatchJob, SendsWhatTheServerHasQueued) {
  RunningProgram job("mail_dispatch_job", settings({{"SERVER_ENVIRONMENT", "production"}}));
  must(insert_mail_dispatch_job(db, {.destination_email_address = "ann@example.com",
                                     .email_category = EmailCategory::PasswordReset,
                                     .maybe_email_args = MailDispatchJobArgs{EmailJobPasswordResetArgs{"k3y"}}}));
  // The second job is added only after the first has been counted as a success, so mails[0] surely
  // belongs to the job that was queued the way the server does it.
  ASSERT_TRUE(job.wait_for_log("total_success_count: 1")) << job.log();
  auto done = finished(add_job());
  EXPECT_EQ(job.stop(), 0);
  // Neither the reset key nor the password for the relay may appear in the log.
  EXPECT_THAT(job.log(), testing::Not(testing::AnyOf(HasSubstr("k3y"), HasSubstr("secret"))));

  EXPECT_EQ(done.status, "complete_success");
  EXPECT_EQ(done.attempt_count, 1);
  EXPECT_EQ(done.assigned_worker, hostname_or(""));
  EXPECT_TRUE(done.first_started_at && done.successfully_completed_at && !done.is_put_off);

  auto mails = relay.mails();
  ASSERT_EQ(mails.size(), 2u);
  EXPECT_EQ(mails[1].sender + mails[1].recipient, "<help@example.com><ann@example.com>");
  EXPECT_THAT(mails[1].text, HasSubstr("\nTo: ann@example.com\n")) << "users could put any text into their name";
  EXPECT_THAT(mails[0].text,
              StartsWith("From: Support <help@example.com>\nTo: ann@example.com\nSubject: Murmela Password Reset\n"));
  EXPECT_THAT(
      body_of(mails[0]),
      StartsWith("\r\n      <a href=\"https://voices.example.com/password-reset/verify?token=k3y\">Click here"));
  EXPECT_THAT(body_of(mails[0]), HasSubstr("here's the secret reset code: k3y\r\n"));
}

TEST_F(MailDispatchJob, SetsTheStatusOfEachJob) {
  struct Case {
    Columns columns;
    // The reason is compared as a prefix, so an empty one matches anything.
    std::string_view status, reason;
  };
  // Among the jobs from 2001, only password resets that are pending or attempt_failed expire. A
  // started one is left alone, and an old welcome email fails for its usual reason. A retry_at in
  // the past makes an attempt_failed job due again, but not a started one.
  std::vector<Case> cases = {
      {{{"email_category", "Welcome"}}, "complete_failure", R"(incorrect category: "invalid value: \"Welcome\"")"},
      {{{"maybe_email_args", R"({"a":"Pr"})"}}, "complete_failure", "invalid type"},
      {{{"email_category", "welcome"}, {"maybe_email_args", "null"}}, "complete_failure", "not yet implemented"},
      {{{"maybe_email_args", R"({"a":"W"})"}},
       "complete_failure",
       "InvalidJob: Incorrect job args for password reset!"},
      {{{"maybe_email_args", std::nullopt}}, "complete_failure", "InvalidJob: Incorrect job args for password reset!"},
      {{{"maybe_email_args", R"({"a":{"Pr":{}}})"}}, "complete_failure", "InvalidJob: No secret key"},
      {{{"destination_email_address", "a@example.com\r\nDATA"}}, "complete_failure", "InvalidJob: Error parsing to"},
      {{{"destination_email_address", "refused@example.com"}, {"attempt_count", 2}}, "attempt_failed", "OtherErr: "},
      {{{"destination_email_address", "refused@example.com"}, {"attempt_count", 3}}, "dead", "OtherErr: Error sending"},
      {{{"destination_email_address", "spam@example.com"}}, "attempt_failed", "OtherErr: Error sending"},
      {{{"maybe_routing_tag", "not-" + hostname_or("")}}, "pending", ""},
      {{{"is_debug_request", true}}, "pending", ""},
      {{{"created_at", "2001-01-01 00:00:00"}}, "complete_failure", "The reset code has expired."},
      {{{"created_at", "2001-01-01 00:00:00"}, {"status", "attempt_failed"}},
       "complete_failure",
       "The reset code has expired."},
      {{{"created_at", "2001-01-01 00:00:00"}, {"status", "started"}}, "started", ""},
      {{{"created_at", "2001-01-01 00:00:00"}, {"email_category", "welcome"}},
       "complete_failure",
       "not yet implemented"},
      {{{"status", "started"}, {"retry_at", "2001-01-01 00:00:00"}}, "started", ""},
      {{{"status", "attempt_failed"}, {"retry_at", "2999-01-01 00:00:00"}}, "attempt_failed", ""},
      {{{"status", "attempt_failed"}, {"retry_at", "2001-01-01 00:00:00"}}, "complete_success", ""},
      {{{"maybe_routing_tag", std::string(1, std::toupper(hostname_or("")[0]))}}, "complete_success", ""},
  };
  std::vector<uint64_t> ids;
  for (const auto& c : cases) ids.push_back(add_job(c.columns));
  // The listing isn't told the hostname, so the job that is tagged for another host stays pending
  // and can be listed again and again. With two places in a batch, the other jobs still get their
  // turn.
  RunningProgram job("mail_dispatch_job", settings({{"JOB_BATCH_SIZE", "2"}}));
  // The last job was added last, and jobs of equal priority are listed by age, so the others have
  // had their turn by the time it is finished.
  finished(ids.back());
  EXPECT_EQ(job.stop(), 0);

  for (size_t i = 0; i < cases.size(); ++i) {
    EXPECT_EQ(row(ids[i]).status, cases[i].status) << i;
    EXPECT_THAT(row(ids[i]).reason, StartsWith(std::string(cases[i].reason))) << i;
  }
  // This is the refused address with an attempt count of 2. It gets another attempt, but not right
  // away.
  EXPECT_TRUE(row(ids[7]).is_put_off);
  // The relay's answer is logged with the address replaced, so the log doesn't reveal the
  // recipient.
  EXPECT_THAT(job.log(), HasSubstr("The mail relay responded with an error: \"550 no <(address)> here\""));
  EXPECT_THAT(job.log(), HasSubstr("The mail relay responded with an error: \"554 not this\""));
  // Only the last two cases that end in complete_success have produced a mail.
  ASSERT_EQ(relay.mails().size(), 2u);
  // The program isn't running in production here, so the link leads to the local default although
  // MURMELA_WEBSITE_URL is set.
  EXPECT_THAT(body_of(relay.mails()[0]), HasSubstr("\"http://localhost:7000/password-reset/verify?token=k3y\""));
}

TEST_F(MailDispatchJob, SendsNothingThroughARelayThatItCannotTrustOrLogInTo) {
  SmtpStandIn other;
  // Each round breaks one condition: the certificate comes from an unknown authority, the relay is
  // addressed by a name other than localhost, or the password is wrong. These count as Other, so
  // the job may be tried again once the settings are corrected.
  for (const Settings& wrong : std::vector<Settings>{
           {{"SMTP_CA_FILE", other.certificate_file()}}, {{"SMTP_RELAY", "127.0.0.1"}}, {{"SMTP_PASSWORD", "guess"}}}) {
    auto id = add_job();
    RunningProgram job("mail_dispatch_job", settings(wrong));
    EXPECT_EQ(finished(id).status, "attempt_failed") << wrong[0].first;
    EXPECT_TRUE(job.wait_for_log("consecutive_failure_count: 1"));
  }
  EXPECT_TRUE(relay.mails().empty());
}

TEST_F(MailDispatchJob, FinishesOnlyTheCurrentEmailBeforeItStops) {
  auto first = add_job(), second = add_job();
  // The open transaction keeps the first job's row locked, so the program blocks on it and the
  // request to stop arrives in the middle of its work.
  auto holder = must(db.pool().begin());
  must(Transactor(holder).execute("UPDATE mail_dispatch_jobs SET priority_level = 1 WHERE id = ?", first));
  RunningProgram job("mail_dispatch_job", settings());
  wait_for_blocked_statement(db);
  job.ask_to_stop();
  // The row is released only after the program has noticed the request. Otherwise it could go on
  // to the second job first.
  EXPECT_TRUE(job.wait_for_log("Shutting down")) << job.log();
  must(holder.commit());
  EXPECT_EQ(job.wait(), 0);
  EXPECT_EQ(row(first).status, "complete_success");
  EXPECT_EQ(row(second).status, "pending");
}

TEST_F(MailDispatchJob, IsNotSentByAWorkerThatListedItBeforeAnotherClaimedIt) {
  auto claimed = add_job(), next = add_job();
  auto other = must(db.pool().begin());
  // Plays the other worker. Until the commit, the listing still sees the job as pending, while the
  // claim has to wait for the row lock and then finds the job started.
  must(Transactor(other).execute("UPDATE mail_dispatch_jobs SET status = 'started' WHERE id = ?", claimed));
  RunningProgram job("mail_dispatch_job", settings());
  wait_for_blocked_statement(db);
  must(other.commit());
  EXPECT_EQ(finished(next).status, "complete_success");
  // The only mail is the one for the next job.
  EXPECT_THAT(relay.mails(), testing::SizeIs(1));
}

TEST_F(MailDispatchJob, ProcessesNoJobWhileThePauseFileExists) {
  auto id = add_job();
  auto pause_file = must(TemporaryFile::create());
  RunningProgram job("mail_dispatch_job", settings({{"PAUSE_FILE", pause_file.path()}}));
  // Without this wait, the job could be pending merely because the program hadn't got to it yet.
  ASSERT_TRUE(job.wait_for_log("Pause file exists.")) << job.log();
  EXPECT_EQ(job.stop(), 0);
  EXPECT_EQ(row(id).status, "pending");
}

TEST_F(MailDispatchJob, DoesNotStartWithAWrongSetting) {
  // Each wrong setting is tried on its own, with the others intact, so the exit code can only be
  // due to that one.
  for (const auto& wrong : Settings{{"JOB_MAX_ATTEMPTS", "256"},
                                    {"DEBUG_JOB_END_SLEEP_MILLIS", "abc"},
                                    {"MURMELA_EMAIL_SENDER", "nobody"},
                                    {"REDIS_FOR_JOB_PROGRESS", "redis://:hush@127.0.0.1:1"},
                                    {"REDIS_FOR_KEEPALIVE_URL", ""}}) {
    auto ended = run_program("mail_dispatch_job", settings({wrong}));
    EXPECT_EQ(ended.code, 1) << wrong.first;
    // The password in the Redis URL must not appear in the error message about the failed
    // connection.
    EXPECT_THAT(ended.error_output, testing::Not(HasSubstr("hush")));
  }
  // Otherwise, the links in emails would lead to the reader's own machine.
  auto without_website = settings({{"SERVER_ENVIRONMENT", "production"}});
  std::erase_if(without_website, [](const auto& setting) { return setting.first == "MURMELA_WEBSITE_URL"; });
  EXPECT_EQ(run_program("mail_dispatch_job", without_website).code, 1);
}

TEST_F(MailDispatchJob, ReadsThePlainDotenvFile) {
  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("mail"));
  // The relay is named only in this file and is removed from the settings below. As it is
  // required, the program can only start if it reads the file.
  must(filesys::file_write_bytes(folder.path() / ".env", "SMTP_RELAY=localhost"));
  auto others = settings();
  std::erase_if(others, [](const auto& setting) { return setting.first == "SMTP_RELAY"; });
  auto before = std::filesystem::current_path();
  // The program inherits the current directory when it is started. The directory belongs to the
  // whole test process, so it is restored right afterwards.
  std::filesystem::current_path(folder.path());
  RunningProgram worker("mail_dispatch_job", others);
  std::filesystem::current_path(before);
  EXPECT_TRUE(worker.wait_for_log("Starting HTTP service")) << worker.log();
}

TEST_F(MailDispatchJob, AreListedByPriorityOrByAge) {
  add_job({{"status", "pending "}});  // can't be claimed, because of the blank
  auto first = add_job(), urgent = add_job({{"priority_level", 1}}), last = add_job();
  auto list = [&](bool by_priority, uint32_t limit) {
    std::vector<uint64_t> ids;
    for (auto& job : must(list_available_mail_dispatch_jobs(db, by_priority, false, limit))) ids.push_back(job.id);
    return ids;
  };
  // Priority comes before age: the urgent job overtakes the older one. By age alone, it is second,
  // because it was added second.
  EXPECT_THAT(list(true, 3), ElementsAre(urgent, first, last));
  EXPECT_THAT(list(false, 2), ElementsAre(first, urgent));
}

TEST_F(MailDispatchJob, DoesNotWaitBehindExpiredOnes) {
  // Row number seq is three hours and seq seconds old, so all of these have expired. Their
  // priority puts them ahead of the job that can still be sent.
  db.insert_many("mail_dispatch_jobs", 12'000,
                 {{"token", "CONCAT('expired ', seq)"},
                  {"status", "'pending'"},
                  {"email_category", "'password_reset'"},
                  {"priority_level", "1"},
                  {"created_at", "NOW() - INTERVAL 3 HOUR - INTERVAL seq SECOND"}});
  // At 170 minutes, the job is ten minutes short of three hours and must still be sent.
  auto id = add_job({{"created_at", utc_now() - std::chrono::minutes(170)}});
  std::optional<RunningProgram> workers[3];
  // Several workers clear the expired jobs at the same time, which must neither make one of them
  // fail nor send the email twice.
  for (auto& worker : workers) worker.emplace("mail_dispatch_job", settings());
  EXPECT_EQ(finished(id).status, "complete_success");
  for (auto& worker : workers) EXPECT_EQ(worker->stop(), 0);
  EXPECT_THAT(relay.mails(), testing::SizeIs(1));
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM mail_dispatch_jobs WHERE status = 'pending'")), 0);
}

TEST_F(MailDispatchJob, GoesToOnlyOneOfTheWorkersThatClaimIt) {
  auto id = add_job({{"status", "attempt_failed"}, {"attempt_count", 1}, {"first_started_at", "2001-01-01 00:00:00"}});
  auto claim = [&](uint64_t id) { return mark_mail_dispatch_job_pending_and_grab_lock(db.pool(), id, "host", "here"); };
  std::atomic<int> claims = 0;
  {
    std::vector<std::jthread> workers;
    for (int i = 0; i < 8; ++i) workers.emplace_back([&] { claims += must(claim(id)); });
  }
  // The threads were joined at the end of the block above, so the count is final.
  EXPECT_EQ(claims, 1);
  EXPECT_EQ(row(id).attempt_count, 2);
  // This is 2001-01-01 00:00:00 UTC in Unix seconds: a later attempt keeps the time of the first.
  EXPECT_EQ(row(id).first_started_at->time_since_epoch().count(), 978307200);
  // A job that doesn't exist is an error, whereas a job that is already claimed just yields false.
  EXPECT_EQ(claim(id + 1).error().message(), "could not job");

  must(mark_mail_dispatch_job_completely_failed(db, id, "\n " + std::string(511, 'x') + "é"));
  // The leading whitespace is removed. What remains has 513 bytes, because "é" takes two in UTF-8,
  // and the character is dropped whole instead of being cut in half.
  EXPECT_EQ(row(id).reason, std::string(511, 'x'));
}
