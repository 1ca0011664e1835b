/*
 * Tests the endpoints that stop jobs and the one that reports the queue's length, against a test
 * server with a real database. The first two tests insert jobs, send a request and compare one
 * string, made of the response's status and of what the table holds afterwards. The last one calls
 * cached_queue_length with caches of different lifetimes before it asks the endpoint itself.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/http_server/endpoints/jobs/cached_queue_length.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

class JobControlTest : public testing::Test {
 protected:
  http::Headers headers_of(const std::optional<UserToken>& caller) const {
    auto headers = caller ? server.signed_in(*caller) : http::Headers();
    headers.set("X-Forwarded-For", "1.2.3.4");
    return headers;
  }
  std::string query(std::string_view sql) { return must(Transactor(server.db).fetch_one<std::string>(sql)); }

  TestServer server;
  // Must stay below the server, because members are initialized in the order of their declaration
  // and both users are inserted into its database.
  const UserToken ann = make_user(server.db, {.username = "ann"}), ben = make_user(server.db);
};

TEST_F(JobControlTest, AJobIsStoppedOnlyByItsCreator) {
  struct Case {
    std::optional<UserToken> creator;
    std::string_view address, status;
    std::optional<UserToken> caller;
    std::string outcome;  // the response's status, the job's status, whether it will be retried, whether it is hidden
  };
  const std::optional<UserToken> no_user;
  // A job with a creator belongs to that user alone, so ben gets 401 even from the matching
  // address. A job without one belongs to whoever comes from its address, signed in or not. A
  // finished job keeps its status and its retry time and is only hidden, which still counts as
  // success.
  const Case cases[] = {
      {ann, "9.9.9.9", "pending", ann, "200 cancelled_by_user 0 1"},
      {ann, "9.9.9.9", "complete_success", ann, "200 complete_success 1 1"},
      {ann, "1.2.3.4", "started", ben, "401 started 1 0"},
      {ann, "1.2.3.4", "started", no_user, "401 started 1 0"},
      {no_user, "1.2.3.4", "attempt_failed", no_user, "200 cancelled_by_user 0 1"},
      {no_user, "1.2.3.4", "started", ben, "200 cancelled_by_user 0 1"},
      {no_user, "9.9.9.9", "started", ben, "401 started 1 0"},
  };
  int count = 0;
  for (const auto& [creator, address, status, caller, outcome] : cases) {
    auto token = fmt::format("jinf_{}", ++count);
    // The retry time is set for each job, so that the row shows whether stopping it has cleared
    // the time.
    server.db.insert("generic_inference_jobs", {{"token", token},
                                                {"uuid_idempotency_token", token},
                                                {"inference_category", "image_generation"},
                                                {"maybe_creator_user_token", creator},
                                                {"creator_ip_address", address},
                                                {"status", status},
                                                {"retry_at", "2030-01-01"}});
    // Odd jobs use the first path and even ones the second, so the cases cover both routes: jinf_3
    // is deleted through /v1/jobs/job/.
    auto path = (count % 2 ? "/v1/jobs/job/" : "/v1/model_inference/job/") + token;
    auto answer = server.ask("DELETE", path, headers_of(caller)).status;
    // The comparison yields 1 or 0, so a stopped job reads "cancelled_by_user 0 1": no retry,
    // hidden.
    auto row =
        query(fmt::format("SELECT CONCAT_WS(' ', status, retry_at IS NOT NULL, is_dismissed_by_user) "
                          "FROM generic_inference_jobs WHERE token = '{}'",
                          token));
    EXPECT_EQ(fmt::format("{} {}", answer, row), outcome) << token;
  }
  EXPECT_EQ(server.ask("DELETE", "/v1/jobs/job/jinf_none", headers_of(ann)).status, 404);
  // A session cookie that cannot be verified is an error here; the caller is not treated as signed
  // out.
  EXPECT_EQ(server.ask("DELETE", "/v1/jobs/job/jinf_1", {{"Cookie", "session=forged"}}).status, 500);
}

TEST_F(JobControlTest, StaffKillJobsByStatusAndKind) {
  auto kill = [&](std::string body, const UserToken& caller) {
    return server.ask("POST", "/moderation/jobs/kill_generic", server.signed_in(caller), std::move(body)).status;
  };
  // The right to ban users is also what permits killing jobs.
  server.db.insert("user_roles", {{"slug", "warden"}, {"can_ban_users", true}});
  auto warden = make_user(server.db, {.role = "warden"});
  // Each outcome is the response's status and the tokens of the killed jobs. "failed" stands for
  // rows with attempt_failed, so the third case kills c and d, and naming it twice changes
  // nothing. A priority limit of 0 spares b, which has 1. An empty list of statuses kills nothing
  // but succeeds. "all_jobs" may be a bare word or a key with null, while "category" needs a
  // value.
  const std::pair<std::string, std::string> cases[] = {
      {R"({"job_statuses":["pending"],"target":{"category":"video_generation"}})", "200 a b"},
      {R"({"job_statuses":["pending"],"target":{"category":"video_generation"},"maybe_priority_or_lower":0})", "200 a"},
      {R"({"job_statuses":["failed","failed","started"],"target":"all_jobs"})", "200 c d"},
      {R"({"job_statuses":["failed","pending"],"target":{"model_type":"sora_2"}})", "200 b c"},
      {R"({"job_statuses":[],"target":{"all_jobs":null}})", "200"},
      {R"({"job_statuses":["complete_success"],"target":"all_jobs"})", "400"},
      {R"({"job_statuses":["pending"],"target":"category"})", "400"},
      {R"({"job_statuses":["pending"]})", "400"},
  };
  for (const auto& [body, outcome] : cases) {
    // The previous case has cancelled some jobs, so each one starts again with the same five.
    must(Transactor(server.db).execute("DELETE FROM generic_inference_jobs"));
    auto insert = [&](std::string_view token, std::string_view status, std::string_view category,
                      std::string_view model, int priority) {
      server.db.insert("generic_inference_jobs", {{"token", token},
                                                  {"uuid_idempotency_token", token},
                                                  {"status", status},
                                                  {"inference_category", category},
                                                  {"maybe_model_type", model},
                                                  {"priority_level", priority}});
    };
    insert("a", "pending", "video_generation", "veo_3", 0);
    insert("b", "pending", "video_generation", "sora_2", 1);
    insert("c", "attempt_failed", "image_generation", "sora_2", 0);
    insert("d", "started", "video_generation", "sora_2", 0);
    insert("e", "complete_success", "video_generation", "sora_2", 0);
    auto answer = kill(body, warden);
    // The space belongs to each token and the separator is empty, so a and b give " a b". Without
    // rows GROUP_CONCAT is NULL, which becomes an empty string.
    auto killed = query(R"(
        SELECT COALESCE(GROUP_CONCAT(' ', token ORDER BY token SEPARATOR ''), '')
        FROM generic_inference_jobs WHERE status = 'cancelled_by_system')");
    EXPECT_EQ(fmt::format("{}{}", answer, killed), outcome) << body;
  }
  EXPECT_EQ(kill(cases[0].first, ann), 401);
  EXPECT_EQ(server.ask("POST", "/moderation/jobs/kill_generic", {}, cases[0].first).status, 401);
}

TEST_F(JobControlTest, QueueLengthIsCached) {
  auto insert_job = [&](std::string_view token) {
    server.db.insert("generic_inference_jobs",
                     {{"token", token}, {"uuid_idempotency_token", token}, {"status", "pending"}});
  };
  auto lasting = QueueLengthCache::create_with_duration(std::chrono::hours(1));
  // A lifetime of zero lets each entry expire at once, so this cache always leads to a new count.
  auto expired = QueueLengthCache::create_with_duration({});
  const mysql::Pool no_database({.url = url_of_missing_database()});
  // Has to come before anything is stored in this cache, since a stored number would hide the
  // error.
  EXPECT_FALSE(cached_queue_length(expired, no_database));
  insert_job("jinf_1");
  // The braces copy the caches, and the checks below rely on the copies sharing their entries with
  // the originals.
  for (const auto& cache : {lasting, expired})
    EXPECT_EQ(must(cached_queue_length(cache, server.db)).pending_job_count, 1);
  insert_job("jinf_2");
  EXPECT_EQ(must(cached_queue_length(lasting, server.db)).pending_job_count, 1);
  EXPECT_EQ(must(cached_queue_length(expired, server.db)).pending_job_count, 2);
  // The database cannot be reached, so this is the expired 2 that the previous check stored.
  EXPECT_EQ(must(cached_queue_length(expired, no_database)).pending_job_count, 2);

  auto ask = [&] {
    auto response = server.ask("GET", "/v1/model_inference/queue_length");
    return fmt::format("{} {}", response.status, response.body);
  };
  // The endpoint's own cache lasts as long as the process, so an earlier request to it in the same
  // process could leave another number here.
  EXPECT_THAT(ask(), testing::MatchesRegex(R"re(200 \{"success":true,"pending_job_count":2,"cache_time":"2.*Z",)re"
                                           R"re("refresh_interval_millis":15000\})re"));
  server.state->feature_flags.disable_inference_queue_length_endpoint = true;
  EXPECT_EQ(ask(), R"(429 {"success":true,"pending_job_count":10000,"cache_time":"1970-01-01T00:00:00Z",)"
                   R"("refresh_interval_millis":15000})");
}

}  // namespace
