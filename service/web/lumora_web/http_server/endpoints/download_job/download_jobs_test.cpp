/*
 * Tests queueing downloads and reading their status, through both the /v1/remote_download and the
 * /retrieval paths. Each test builds an Order, sends it with enqueue and compares the status and
 * body as one string. What the reply does not show, such as stored columns and events, is read
 * with select.
 */
#include "lib/random/random.h"
#include "service/web/lumora_web/testing/two_users_test.h"

using testing::HasSubstr;

namespace {

class DownloadJobs : public TwoUsersTest {
 protected:
  struct Order {
    // Each new Order gets its own token, so orders are separate jobs unless a test sends the same
    // Order again.
    std::string idempotency_token = generate_random_uuid();
    // The spaces round title and URL are there to be trimmed; the first test expects the stored
    // values without them.
    std::string title = " A voice ", download_url = " https://example.com/a.zip ", generic_download_type = "rvc_v2";
  };
  std::string enqueue(const Order& order, http::Headers who, const char* path = "/v1/remote_download/enqueue") {
    // Unless a test sets counts_for_limits, this header keeps its requests from using up the rate
    // limit. The headers are taken by value so that adding it leaves the caller's unchanged.
    if (!counts_for_limits) who.add("boundfree", "");
    auto response = server.ask("POST", path, who, json::write(order));
    return fmt::format("{} {}", response.status, response.body);
  }
  std::string select(std::string_view sql) { return must(Transactor(server.db).fetch_one<std::string>(sql)); }

  bool counts_for_limits = false;
};

TEST_F(DownloadJobs, AreQueuedAndReportTheirStatus) {
  auto reply = enqueue({}, as_ann, "/retrieval/enqueue");
  auto token = select("SELECT token FROM generic_download_jobs");
  EXPECT_EQ(reply, fmt::format(R"(200 {{"success":true,"job_token":"{}"}})", token));
  EXPECT_EQ(select("SELECT JSON_ARRAY(download_type, download_url, title, creator_user_token, creator_set_visibility) "
                   "FROM generic_download_jobs"),
            R"(["rvc_v2", "https://example.com/a.zip", "A voice", "user_ann", "public"])");
  EXPECT_EQ(select("SELECT CONCAT_WS(' ', event_type, maybe_target_user_token, maybe_target_entity_token, "
                   "maybe_created_entity_token) FROM firehose_entries"),
            "generic_download_started user_ann " + token);
  EXPECT_THAT(ask("GET", "remote_download/job_status/" + token, signed_out),
              HasSubstr(R"("status":"pending","maybe_extra_status_description":null,"attempt_count":0,)"));

  // Plays the part of the outside worker: the description goes under the Redis key that the status
  // handler reads, and the result into the job's row.
  must(server.state->redis.command("SET", "genericDownloadExtraStatus:" + token, "done"));
  must(Transactor(server.db).execute(
      "UPDATE generic_download_jobs SET attempt_count = 1, on_success_downloaded_entity_type = 'voice', "
      "on_success_downloaded_entity_token = 'vcm_1'"));
  EXPECT_THAT(server.ask("GET", "/retrieval/job_status/" + token).body,
              HasSubstr(R"("maybe_extra_status_description":"done","attempt_count":1,)"
                        R"("maybe_downloaded_entity_type":"voice","maybe_downloaded_entity_token":"vcm_1",)"));
  auto unknown = server.ask("GET", "/retrieval/job_status/jdown_other");
  EXPECT_EQ(fmt::format("{} {}", unknown.status, unknown.body), R"(404 "NotFoundError")");
}

TEST_F(DownloadJobs, AreQueuedOncePerIdempotencyToken) {
  Order order;
  auto first = enqueue(order, as_ann);
  EXPECT_THAT(first, HasSubstr("jdown_"));
  // An equal reply means an equal job token, so the retry found the first job.
  EXPECT_EQ(enqueue(order, as_ann), first);
  EXPECT_EQ(enqueue(order, as_ben), R"(400 {"BadInput":"Duplicate idempotency token"})");
  // Neither the retry nor ben's refused request has published another event.
  EXPECT_EQ(select("SELECT CAST(COUNT(*) AS CHAR) FROM firehose_entries"), "1");
}

TEST_F(DownloadJobs, FailWithTheErrorNamesThatClientsExpect) {
  EXPECT_EQ(enqueue({}, signed_out), R"(401 "MustBeLoggedIn")");
  // The empty title is wrong too, but the token is checked first and is the error reported.
  EXPECT_EQ(enqueue({.idempotency_token = "short", .title = ""}, as_ann),
            R"(400 {"BadInput":"idempotency token does not match the expected format"})");
  // Has four characters more than it seems to need: only after trimming is the title too short.
  // The empty URL is not reached.
  EXPECT_EQ(enqueue({.title = "  ab  ", .download_url = ""}, as_ann), R"(400 {"BadInput":"title is too short"})");
  for (auto url : {"file:///etc/passwd", "no address"})
    EXPECT_EQ(enqueue({.download_url = url}, as_ann), R"(400 {"BadInput":"Bad model download URL"})");

  // From here requests count. Three use up the limit and the fourth gets 429, although it is
  // signed out, because the limiter runs before the session check.
  counts_for_limits = true;
  for (int i = 0; i < 3; ++i) enqueue({}, signed_out);
  EXPECT_EQ(enqueue({}, signed_out), R"(429 "RateLimited")");
}

}  // namespace
