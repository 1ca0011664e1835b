/*
 * Tests the endpoints that show jobs: one by its token, several at once, and the list of the
 * caller's session, along with dismissing finished ones. Each test inserts rows for jobs and their
 * results, asks over HTTP and compares the JSON or the tokens in it. Keepalives are checked in
 * Redis, since merely reading a job has to renew them. The server and the user ann are new for
 * each test.
 */
#include <gmock/gmock.h>

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/text/replace_all.h"
#include "lib/time/time.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/support.h"

namespace {

using std::chrono::hours;
using std::chrono::seconds;
using testing::ElementsAre;
using testing::HasSubstr;

class JobStatusHandlersTest : public testing::Test {
 protected:
  JobStatusHandlersTest() { server.state->media_host = {"https://cdn", true}; }

  // Inserts a finished image generation of the user ann, unless the columns say otherwise.
  void insert_job(std::string_view token, Columns columns = {}) {
    const Columns defaults{{"token", token},
                           {"uuid_idempotency_token", token},
                           {"status", "complete_success"},
                           {"inference_category", "image_generation"},
                           {"maybe_creator_user_token", ann}};
    // The caller's columns win, because a default is added only if its name is not there yet:
    // {"status", "dead"} replaces complete_success. A column given as std::nullopt also keeps its
    // default out.
    for (const auto& column : defaults)
      if (std::ranges::find(columns, column.first, &Columns::value_type::first) == columns.end())
        columns.push_back(column);
    server.db.insert("generic_inference_jobs", std::move(columns));
  }
  // Gives the body of a 200 and otherwise only the status as text, so both can be compared with
  // one string.
  std::string ask(const std::string& path, http::Headers headers = {}, std::string method = "GET") {
    auto response = server.ask(std::move(method), "/v1/" + path, std::move(headers));
    return response.status == 200 ? response.body : fmt::format("{}", response.status);
  }
  std::optional<std::string> redis(const std::vector<std::string_view>& words) {
    return must(server.state->redis.command(words)).text();
  }
  // Returns the tokens of the jobs in the session's list, in their order.
  std::vector<std::string> listed(std::string query, const http::Headers& headers) {
    std::vector<std::string> tokens;
    auto reply = ask("jobs/session" + query, headers);
    constexpr std::string_view key = R"("job_token":")";
    // Each search starts behind the key found last, otherwise it would find the same one again. A
    // refused request has no such key and gives an empty list, just like a session without jobs.
    for (size_t at = 0; (at = reply.find(key, at)) != reply.npos;) {
      at += key.size();
      tokens.push_back(reply.substr(at, reply.find('"', at) - at));
    }
    return tokens;
  }

  TestServer server;
  const UserToken ann = make_user(server.db);
};

TEST_F(JobStatusHandlersTest, ShowTheRequestAndItsResult) {
  // The path is built from these columns: the first letter of the hash, the hash, then prefix,
  // hash and extension, which gives /media/a/ab/image_ab.png.
  server.db.insert("media_files", {{"token", "m_1"},
                                   {"public_bucket_directory_hash", "ab"},
                                   {"maybe_public_bucket_prefix", "image_"},
                                   {"maybe_public_bucket_extension", ".png"}});
  // Several values come back changed. The names sadtalker_2 and vall-e-x-7 are shown as
  // faceanimator_2 and voice_designer-7, and 300 attempts as 44, the remainder after 256. From the
  // arguments, p becomes the source and d the driver of the live portrait. The batch token does
  // not appear in this response, only in the session's list.
  insert_job("job_1", {{"maybe_prompt_token", "prompt_1"},
                       {"maybe_model_type", "sadtalker_2"},
                       {"maybe_model_token", "weight_1"},
                       {"maybe_raw_inference_text", "a fox"},
                       {"maybe_inference_args", R"({"args":{"Lp":{"p":"m_portrait","d":"m_driver"}}})"},
                       {"assigned_worker", "vall-e-x-7"},
                       {"assigned_cluster", "east"},
                       {"attempt_count", 300},
                       {"is_keepalive_required", true},
                       {"on_success_result_entity_type", "media_file"},
                       {"on_success_result_entity_token", "m_1"},
                       {"on_success_result_batch_token", "batch_g_1"},
                       {"first_started_at", "2024-05-01 12:00:10"},
                       {"successfully_completed_at", "2024-05-01 12:01:00"},
                       {"created_at", "2024-05-01 12:00:00"},
                       {"updated_at", "2024-05-02 12:00:00"}});
  redis({"SET", RedisKeys::generic_inference_extra_status_info("job_1"), "1.5"});
  EXPECT_EQ(ask("jobs/job/job_1"), one_line(R"(
      {"success":true,"state":{"job_token":"job_1","request":{"inference_category":"image_generation",
      "maybe_prompt_token":"prompt_1","maybe_model_type":"faceanimator_2","maybe_model_token":"weight_1",
      "maybe_model_title":"Image Generation","maybe_raw_inference_text":"a fox","maybe_style_name":null,
      "maybe_live_portrait_details":{"source_media_file_token":"m_portrait","face_driver_media_file_token":"m_driver"},
      "maybe_lipsync_details":null},"status":{"status":"complete_success","maybe_extra_status_description":"1.5",
      "maybe_assigned_worker":"voice_designer-7","maybe_assigned_cluster":"east",
      "maybe_first_started_at":"2024-05-01T12:00:10Z","attempt_count":44,"requires_keepalive":true,
      "maybe_failure_category":null,"progress_percentage":100},"maybe_result":{"entity_type":"media_file",
      "entity_token":"m_1","maybe_public_bucket_media_path":"/media/a/ab/image_ab.png",
      "media_links":{"cdn_url":"https://cdn/media/a/ab/image_ab.png",
      "maybe_thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/image_ab.png",
      "maybe_video_previews":null},"maybe_successfully_completed_at":"2024-05-01T12:01:00Z"},
      "created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"}})"));
  // Written by the request above, because the job has is_keepalive_required.
  EXPECT_EQ(redis({"GET", "genericInferenceKeepAlive:job_1"}), "1");
  EXPECT_EQ(ask("model_inference/job_status/job_1"), ask("jobs/job/job_1"));

  redis({"SET", RedisKeys::generic_inference_extra_status_info("job_1"), "1"});
  auto single = ask("jobs/job/job_1");
  EXPECT_THAT(single, HasSubstr(R"("maybe_extra_status_description":null)"));
  // Cuts the inner object out of {"success":true,"state":{...}}: everything from its first key on,
  // without the last brace, which closes the response.
  auto state = single.substr(single.find(R"({"job_token")"));
  state.pop_back();
  // The plus signs decode to spaces, so the second token is job_1 again after trimming and adds no
  // second state. The unknown token and "None" are left out without an error.
  EXPECT_EQ(ask("jobs/batch?tokens=job_1&tokens=+job_1+&tokens=job_none&tokens=None"),
            R"({"success":true,"job_states":[)" + state + "]}");
}

TEST_F(JobStatusHandlersTest, ResultsOfOlderJobsAreInOtherTables) {
  server.db.insert("tts_results", {{"token", "TR:1"}, {"public_bucket_wav_audio_path", "/tts/a.wav"}});
  server.db.insert("voice_conversion_results", {{"token", "vcr_1"}, {"public_bucket_hash", "ab"}});
  // Without a prefix and an extension, the path ends in file.bin instead of a name made from the
  // hash.
  server.db.insert("media_files", {{"token", "m_1"}, {"public_bucket_directory_hash", "ab"}});
  // The type of the result, not the job's category, selects the table, as the two text_to_speech
  // cases show. A format_conversion job gets an empty path although its media file exists.
  const std::tuple<std::string_view, std::string_view, std::string_view, std::string_view> cases[] = {
      {"text_to_speech", "text_to_speech", "TR:1", "/tts/a.wav"},
      {"voice_conversion", "voice_conversion", "vcr_1", "/voice_conversion/a/ab/murmela_ab.wav"},
      {"text_to_speech", "media_file", "m_1", "/media/a/ab/file.bin"},
      {"format_conversion", "media_file", "m_1", ""},
  };
  int count = 0;
  for (const auto& [category, type, result, path] : cases) {
    auto token = fmt::format("job_{}", ++count);
    insert_job(token, {{"inference_category", category},
                       {"on_success_result_entity_type", type},
                       {"on_success_result_entity_token", result}});
    // With an empty path the link is the host and a slash. The doubled brace is fmt's escape for a
    // single one.
    EXPECT_THAT(
        ask("jobs/job/" + token),
        HasSubstr(fmt::format(R"("maybe_public_bucket_media_path":"{}","media_links":{{"cdn_url":"https://cdn{}")",
                              path, path.empty() ? "/" : path)));
  }
}

TEST_F(JobStatusHandlersTest, UnknownTokensAreNotFound) {
  for (auto token : {"undefined", "%20None%20", "job_none"}) EXPECT_EQ(ask(fmt::format("jobs/job/{}", token)), "404");
  EXPECT_EQ(ask("jobs/job/synthetic_too_many_requests"), "429");
  // Where a single job would give 404, the batch gives an empty list; only leaving out the
  // parameter is refused.
  EXPECT_EQ(ask("jobs/batch?tokens=&tokens=None&tokens=job_none"), R"({"success":true,"job_states":[]})");
  EXPECT_EQ(ask("jobs/batch"), "400");
}

TEST_F(JobStatusHandlersTest, SessionListShowsMoreAboutEachJob) {
  auto now = utc_now();
  server.db.insert("media_files", {{"token", "m_1"}, {"public_bucket_directory_hash", "ab"}});
  // The start lies in the future, so that the duration would be negative; the list shows 0
  // instead. The failure category appears only in maybe_failure_category_updated and leaves the
  // older field null. The result is listed although the job is still running.
  insert_job("job_1", {{"status", "started"},
                       {"on_success_result_entity_type", "media_file"},
                       {"on_success_result_entity_token", "m_1"},
                       {"on_success_result_batch_token", "batch_g_1"},
                       {"frontend_failure_category", "rule_bans_user_image"},
                       {"failure_reason", "try again"},
                       {"first_started_at", now + hours(1)},
                       {"is_keepalive_required", true},
                       {"created_at", now - hours(35)},
                       {"updated_at", now + hours(1)}});
  auto reply = ask("jobs/session", server.signed_in(ann));
  // These times differ in each run, so their JSON text, quotes included, is replaced by 1 and 2
  // before the comparison.
  replace_all(reply, json::write(now - hours(35)), "1");
  replace_all(reply, json::write(now + hours(1)), "2");
  EXPECT_EQ(reply, one_line(R"(
      {"success":true,"jobs":[{"job_token":"job_1","request":{"inference_category":"image_generation",
      "maybe_prompt_token":null,"maybe_model_type":null,"maybe_model_token":null,
      "maybe_model_title":"Image Generation","maybe_raw_inference_text":null,"maybe_style_name":null,
      "maybe_live_portrait_details":null,"maybe_lipsync_details":null},"status":{"status":"started",
      "maybe_extra_status_description":null,"maybe_assigned_worker":null,"maybe_assigned_cluster":null,
      "maybe_first_started_at":2,"maybe_current_execution_duration_seconds":0,"attempt_count":0,
      "requires_keepalive":true,"maybe_failure_category":null,
      "maybe_failure_category_updated":"rule_bans_user_image","maybe_failure_message":"try again",
      "progress_percentage":0},"maybe_result":{"entity_type":"media_file","entity_token":"m_1",
      "maybe_batch_token":"batch_g_1","maybe_public_bucket_media_path":"/media/a/ab/file.bin",
      "media_links":{"cdn_url":"https://cdn/media/a/ab/file.bin","maybe_thumbnail_template":null,
      "maybe_video_previews":null},"maybe_successfully_completed_at":null},"created_at":1,"updated_at":2}]})"));
  EXPECT_EQ(redis({"GET", "genericInferenceKeepAlive:job_1"}), "1");

  // This job has no start time, so its duration counts from updated_at. The expected text stops
  // after 400 to match 4000 to 4009 seconds, which leaves room for a slow run.
  insert_job("job_2", {{"status", "started"}, {"updated_at", now - seconds(4000)}});
  EXPECT_THAT(ask("jobs/session", server.signed_in(ann)),
              HasSubstr(R"("maybe_current_execution_duration_seconds":400)"));
}

TEST_F(JobStatusHandlersTest, SessionListShowsTheCallersJobsButFewFinishedOnes) {
  // The token is read back from a new cookie with the function that the endpoint uses, so the jobs
  // below carry the very value it will look for.
  auto cookie = server.state->visitor_cookies.make_new_cookie({}).value();
  http::Headers visitor{{"Cookie", "visitor=" + cookie.value}};
  http::Request request;
  request.headers = visitor;
  auto visitor_token = *server.state->visitor_cookies.get_avt_token_from_request(request);
  insert_job("signed_out",
             {{"maybe_creator_user_token", std::nullopt}, {"maybe_creator_anonymous_visitor_token", visitor_token}});
  // Has both a user and the visitor. It must appear for ann but not for the visitor alone.
  insert_job("pending", {{"status", "pending"}, {"maybe_creator_anonymous_visitor_token", visitor_token}});
  insert_job("speech", {{"inference_category", "text_to_speech"}});
  // One more finished image than the list shows, so done_1, the oldest, drops out. The speech job
  // is finished too but does not count towards the three.
  for (auto token : {"done_1", "done_2", "done_3", "done_4"}) insert_job(token);
  insert_job("dead", {{"status", "dead"}});

  auto headers = server.signed_in(ann);
  // Sends both cookies. The user's session takes precedence, so the job signed_out is missing from
  // the next list.
  headers.set("Cookie", fmt::format("{}; {}", *headers.get("Cookie"), *visitor.get("Cookie")));
  EXPECT_THAT(listed("", headers), ElementsAre("dead", "done_4", "done_3", "done_2", "speech", "pending"));
  // The plus sign is a space, and " dead" with that space is not recognized as a state, so only
  // pending remains.
  EXPECT_THAT(listed("?include_states=pending,+dead", headers), ElementsAre("pending"));
  // A list without any known state does not filter. Excluding complete_success removes the speech
  // job as well.
  EXPECT_THAT(listed("?include_states=nonsense&exclude_states=complete_success", headers),
              ElementsAre("dead", "pending"));
  EXPECT_THAT(listed("", visitor), ElementsAre("signed_out"));
  EXPECT_EQ(ask("jobs/session"), "401");
  EXPECT_EQ(ask("jobs/session", {{"Cookie", "session=forged"}}), "401");
  // Each filter is one comma-separated value, so giving it twice is refused, here with 422 and a
  // text that names the parameter.
  auto refused = server.ask("GET", "/v1/jobs/session?exclude_states=dead&exclude_states=dead", visitor);
  EXPECT_EQ(refused.status, 422);
  EXPECT_EQ(refused.body, "Query deserialization failed\n at path: exclude_states");

  EXPECT_EQ(ask("jobs/session/dismiss_finished", visitor, "POST"), "401");
  EXPECT_EQ(ask("jobs/session/dismiss_finished", headers, "POST"), R"({"success":true})");
  // The jobs dead and speech are gone as well, and done_1 does not move up, so dismissing also
  // covers finished jobs that the list had left out.
  EXPECT_THAT(listed("", headers), ElementsAre("pending"));
}

}  // namespace
