#include "lib/hashing/hashing.h"
#include "service/job/provider_poller/complete_job.h"
#include "service/job/provider_poller/poller_fixture.h"
#include "tests/testing/lock_waits.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class WorldSceneJob : public PollerFixture {
 protected:
  WorldSceneJob() : PollerFixture({"world_scene_job", "worldlabs", "WORLDLABS", "/marble/v1/operations/"}) {}

  // Doubled braces are literal ones for fmt, so done("") yields a finished operation with
  // "assets":{}.
  static std::string done(std::string_view assets) {
    return fmt::format(R"({{"operation_id":"op","done":true,"response":{{"world_id":"w","assets":{{{}}}}}}})", assets);
  }
  static std::string failed(std::string_view error) {
    return fmt::format(R"({{"operation_id":"op","error":{}}})", error);
  }
  const std::string splat = R"("splats":{"spz_urls":{"100k":"@/small","full_res":"@/result"}})";
};

TEST_F(WorldSceneJob, StoresWorldsWithOrWithoutACover) {
  // The cover's format comes from the path, not from the query: "/cover.jpeg?size=2.png" is stored
  // as a jpg. The job is completed although its user has cancelled it.
  add_job("whole", 200, done(splat + R"(,"thumbnail_url":"@/cover.jpeg?size=2.png")"),
          {{"status", "cancelled_by_user"}});
  // The provider has no such image. A cover that can't be downloaded is only logged, and the world
  // is stored without it.
  add_job("bare", 200, done(splat + R"(,"thumbnail_url":"@/gone.png")"));
  auto log = run_a_pass(2);
  EXPECT_EQ(provider.requests()[0].headers.get("WLT-Api-Key"), "our key");
  EXPECT_EQ(outcome_of("whole"), "complete_success .ceramic.spz");
  EXPECT_EQ(outcome_of("bare"), "complete_success .ceramic.spz");
  EXPECT_THAT(files(), ElementsAre("image jpg image/jpeg 5 world_gen intermediate",
                                   "splat spz application/gzip 3 world_gen zentile jinf_whole covered",
                                   "splat spz application/gzip 3 world_gen zentile jinf_bare"));
  EXPECT_THAT(log, HasSubstr("Failed to create thumbnail cover image for operation bare: error downloading thumbnail"));
}

TEST_F(WorldSceneJob, KeepsJobsPendingThatHaveNoResultYet) {
  // These jobs are new, so even a 404 or a missing result leaves them pending. "garbled" lacks the
  // operation_id, so its answer is an error although it says that it is done. A `done` of null
  // counts as not done.
  const std::tuple<const char*, int, std::string, const char*> cases[] = {
      {"running", 200, R"({"operation_id":"op","done":null})", "running for job jinf_running is still in progress."},
      {"unknown", 404, "{}", "Error polling WorldLabs operation unknown"},
      {"garbled", 200, R"({"done":true})", "Error polling WorldLabs operation garbled"},
      {"nameless", 200, R"({"operation_id":"op","done":true,"response":{}})", "nameless has no world object"},
      {"empty", 200, done(R"("splats":{},"thumbnail_url":"@/cover.jpeg")"), "empty has no spz_url_full_res"},
      {"expired", 200, done(R"("splats":{"spz_urls":{"full_res":"@/gone"}},"thumbnail_url":"@/cover.jpeg")"),
       "error downloading splat: Bad response (status=404)"},
  };
  for (const auto& [id, status, answer, line] : cases) add_job(id, status, answer);
  auto log = run_a_pass(std::size(cases));
  for (const auto& [id, status, answer, line] : cases) {
    EXPECT_EQ(outcome_of(id), "pending");
    EXPECT_THAT(log, HasSubstr(line));
  }
  // "empty" and "expired" have a cover URL, but no cover may be stored without its splat.
  EXPECT_THAT(files(), IsEmpty());
}

TEST_F(WorldSceneJob, PollsOnlyItsOwnReadableJobs) {
  add_job("odd", 200, done(splat), {{"creator_set_visibility", "unlisted"}});
  add_job("odder", 200, done(splat), {{"platform_type", "toaster"}});
  add_job("ended", 200, done(splat), {{"status", "complete_failure"}});
  add_job("foreign", 200, done(splat), {{"maybe_external_third_party", "fal"}});
  add_job("unsent", 200, done(splat), {{"maybe_external_third_party_id", std::nullopt}});
  // A missing platform is readable, unlike the unknown one of "odder".
  add_job("good", 200, done(splat), {{"platform_type", std::nullopt}});
  // A row that can't be read is logged and skipped, and doesn't keep the pass from reaching
  // "good".
  EXPECT_THAT(run_a_pass(1), HasSubstr("Pending job jinf_odder can't be read"));
  EXPECT_EQ(outcome_of("good"), "complete_success .ceramic.spz");
}

TEST_F(WorldSceneJob, MarksAJobFailedOnlyAfterItsRefund) {
  make_wallet(db, UserToken("user_ann"), 100, {}, WalletToken("wallet_ann"));
  // Adds a charge of 30 credits and returns the column that links a job to it.
  auto charged = [&](const char* entry, const char* wallet, bool is_refunded) -> Columns {
    db.insert("wallet_ledger_entries", {{"token", entry},
                                        {"wallet_token", wallet},
                                        {"entry_type", "deduct_monthly"},
                                        {"credits_delta", -30},
                                        {"is_refunded", is_refunded}});
    return {{"maybe_wallet_ledger_entry_token", entry}};
  };
  // The operation is done and has an error, and the error decides. Its message is trimmed before
  // it is stored, and it is categorized despite the capitals.
  add_job("rude", 200, R"({"operation_id":"op","done":true,"error":{"message":" It VIOLATES our terms\n"}})",
          charged("wle_1", "wallet_ann", false));
  add_job("again", 200, failed(R"({"message":"timed out"})"), charged("wle_2", "wallet_ann", true));
  // This wallet doesn't exist, so the refund fails and the job has to stay pending.
  add_job("stuck", 200, failed("{}"), charged("wle_3", "wallet_gone", false));
  add_job("free", 200, failed("{}"));
  EXPECT_THAT(run_a_pass(4), HasSubstr("for job jinf_stuck: WalletNotFound. Job will NOT be marked failed yet"));
  EXPECT_EQ(outcome_of("rude"), "complete_failure model_rules_violation It VIOLATES our terms");
  EXPECT_EQ(outcome_of("again"), "complete_failure timed out");
  EXPECT_EQ(outcome_of("stuck"), "pending");
  EXPECT_EQ(outcome_of("free"), "complete_failure unknown error");
  // Only "rude" is refunded now: 100 + 30 = 130. "again" had its refund before, "stuck" can't get
  // one and "free" was never charged.
  EXPECT_EQ(must(Transactor(db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")), 130u);
}

TEST_F(WorldSceneJob, RefundsJobsAfterADayIfTheirWorldIsGone) {
  provider.answer("GET", "/expired", {.status = 403});
  // The four ways in which a result can be gone: the operation is unknown, the download is
  // refused, the URL is missing or the whole world is missing.
  const std::tuple<std::string, int, std::string> cases[] = {
      {"lost", 404, "{}"},
      {"expired", 200, done(R"("splats":{"spz_urls":{"full_res":"@/expired"}})")},
      {"empty", 200, done("")},
      {"nameless", 200, R"({"operation_id":"op","done":true,"response":{}})"},
  };
  make_wallet(db, UserToken("user_ann"), 100, {}, WalletToken("wallet_ann"));
  for (const auto& [id, status, answer] : cases) {
    db.insert("wallet_ledger_entries", {{"token", "wle_" + id},
                                        {"wallet_token", "wallet_ann"},
                                        {"entry_type", "deduct_monthly"},
                                        {"credits_delta", -30}});
    // The old date makes the job older than a day. A new job would stay pending with such answers.
    add_job(id, status, answer,
            {{"maybe_wallet_ledger_entry_token", "wle_" + id}, {"created_at", "2001-01-01 00:00:00"}});
  }
  run_a_pass(std::size(cases));
  for (const auto& [id, status, answer] : cases)
    EXPECT_EQ(outcome_of(id), "complete_failure Result not found (likely expired)");
  // Each of the four jobs gets its 30 credits back: 100 + 4 * 30 = 220.
  EXPECT_EQ(must(Transactor(db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")), 220u);
}

TEST_F(WorldSceneJob, StandsByWhileAnotherProcessPolls) {
  auto old_one = start();
  ASSERT_TRUE(old_one->wait_for_log("No pending WorldScene jobs.")) << old_one->log();
  add_job("next", 200, done(splat));
  auto new_one = start("10");
  ASSERT_TRUE(new_one->wait_for_log("standing by")) << new_one->log();
  // Nobody has asked for the job yet: the new worker doesn't have the lock, and the old one is
  // still pausing after its empty pass.
  EXPECT_EQ(status_requests(), 0u);
  EXPECT_EQ(old_one->stop(), 0);
  // The lock becomes free when the old worker ends, and the new one takes over without a restart.
  EXPECT_TRUE(new_one->wait_for_log("Job jinf_next completed successfully.")) << new_one->log();
}

TEST_F(WorldSceneJob, StoresNothingWhenAnotherProcessHasEndedTheJobDuringTheDownload) {
  add_job("fox", 200, done(splat + R"(,"thumbnail_url":"@/late.jpeg")"));
  auto other = must(db.pool().begin());
  // Declared after `other`, so that it is destroyed first: its destructor waits for the thread,
  // which still uses the transaction.
  std::jthread commit;
  provider.answer("GET", "/late.jpeg", [&](auto&) {
    // The update isn't committed yet, so it keeps the job's row locked, and the worker blocks when
    // it wants to change the row after its downloads.
    must(Transactor(other).execute("UPDATE generic_inference_jobs SET status = 'complete_success'"));
    // The commit needs its own thread, because the worker gets to the blocked statement only after
    // this handler has returned the cover. Waiting here would hold up both sides.
    commit = std::jthread([&] {
      wait_for_blocked_statement(db);
      must(other.commit());
    });
    return http::Response{.body = "cover"};
  });
  run_a_pass(1);
  EXPECT_THAT(files(), IsEmpty());
}

TEST_F(WorldSceneJob, StopsPollingWhenItLosesTheLockWithItsConnection) {
  auto worker = start("10");
  ASSERT_TRUE(worker->wait_for_log("No pending WorldScene jobs.")) << worker->log();
  {
    // A MySQL lock belongs to the connection that took it. With a single connection, the rival
    // keeps the lock until the pool is destroyed at the end of this block.
    mysql::Pool rival({.url = db.url(), .max_connections = 1});
    auto database = must(Transactor(db).fetch_one<std::string>("SELECT DATABASE()"));
    // Such locks apply to the whole MySQL server, so the name includes a hash of the database to
    // keep workers of different databases apart.
    auto lock = "poll worldlabs " + md5_hash_bytes(database);  // the name that all versions of the worker use
    // The worker may reconnect and take the lock again before the rival does, so killing and
    // trying are repeated until the rival has it.
    ASSERT_TRUE(eventually([&] {
      // IS_USED_LOCK returns NULL for a free lock, which becomes 0 here.
      auto holder = must(Transactor(db).fetch_one<uint64_t>("SELECT COALESCE(IS_USED_LOCK(?), 0)", lock));
      (void)Transactor(db).execute(fmt::format("KILL {}", holder));  // fails if the lock has no holder at the moment
      return must(mysql_queries::try_to_lock_provider_jobs(rival, InferenceJobExternalThirdParty::WorldLabs));
    }));
    ASSERT_TRUE(worker->wait_for_log("standing by")) << worker->log();
    add_job("next", 200, done(splat));
    EXPECT_EQ(status_requests(), 0u);
  }
  EXPECT_TRUE(worker->wait_for_log("Job jinf_next completed successfully.")) << worker->log();
}

TEST(CoverFormat, IsGuessedFromTheExtension) {
  // A fragment isn't part of the path, so "c.jpeg#d.png" is a JPEG, and both spellings lead to
  // ".jpg".
  for (auto url : {"http://a.b/c.jpg", "http://a.b/c.jpeg#d.png"})
    EXPECT_EQ(guess_image_format_from_url(url).extension, ".jpg");
  // Everything else falls back to ".png": other formats, capital letters, and a ".jpg" that is
  // only in the host or the query.
  for (auto url : {"http://a.b/c.webp", "http://a.b/c.JPG", "http://a.jpg/c", "http://a.b/c?d.jpg"})
    EXPECT_EQ(guess_image_format_from_url(url).extension, ".png");
}

}  // namespace
