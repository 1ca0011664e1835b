// From a person's prompt to the file in their library, by way of the program that plays fal.
#include <gmock/gmock.h>

#include "lib/random/random.h"
#include "tests/roads/running_server.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

namespace {

struct Accepted {
  InferenceJobToken inference_job_token;
};

// What the test reads of a job's status.
struct Links {
  std::string cdn_url;
};
struct JobResult {
  Links media_links;
};
struct JobState {
  std::optional<JobResult> maybe_result;
};
struct JobStatus {
  JobState state;
};

class Generation : public testing::Test {
 protected:
  Generation() {
    auto fal_url = "http://" + fal_server.address();
    server.state->fal = {.base_url = fal_url, .api_key = "key", .webhook_url = server.url() + "/v1/webhooks/fal"};
    server.state->fal_webhook_keys = FalWebhookKeys(fal_url + std::string(FalStandIn::key_set_path));
    server.db.insert("wallets", {{"token", "wallet_ann"},
                                 {"owner_user_token", ann},
                                 {"wallet_namespace", "zentile"},
                                 {"banked_credits", 10'000}});
  }
  ~Generation() {
    fal_server.stop(std::chrono::milliseconds(0));
    fal_thread.join();
  }

  InferenceJobToken generate(std::string_view model, std::string_view prompt) {
    auto headers = server.signed_in(ann);
    headers.add("Content-Type", "application/json");
    auto answer = must(http::fetch(
        {.method = "POST",
         .url = fmt::format("{}/v1/generate/{}", server.url(), model),
         .headers = headers,
         .body = fmt::format(R"({{"uuid_idempotency_token":"{}","prompt":"{}"}})", generate_random_uuid(), prompt)}));
    EXPECT_EQ(answer.status, 200) << answer.body;
    return must(json::read<Accepted>(answer.body)).inference_job_token;
  }
  // What has become of the job when it has ended.
  std::string outcome(const InferenceJobToken& job) {
    for (auto deadline = runtime::after(std::chrono::seconds(60)); runtime::Clock::now() < deadline;
         runtime::sleep_for(std::chrono::milliseconds(20))) {
      auto ended = must(Transactor(server.db).fetch_optional<std::string>(R"(
          SELECT CONCAT_WS(' ', status, frontend_failure_category, media_type, maybe_frame_width, maybe_duration_millis)
          FROM generic_inference_jobs AS job
          LEFT JOIN media_files AS file ON file.token = on_success_result_entity_token
          WHERE job.token = ? AND status != 'pending')",
                                                                          job));
      if (ended) return *ended;
    }
    return "still pending";
  }

  http::ClientResponse get(std::string url) { return must(http::fetch({.url = std::move(url)})); }

  FalStandIn fal = must(FalStandIn::create({.api_key = "key", .working_time = std::chrono::milliseconds(20)}));
  http::Server fal_server = must(http::Server::bind({.address = "127.0.0.1:0", .workers = 1}, fal));
  std::thread fal_thread{[this] { fal_server.run(); }};
  RunningServer server;
  UserToken ann = make_user(server.db);
};

TEST_F(Generation, EndsInTheLibraryOrWithAReason) {
  auto picture = generate("image/multi_function/nano_banana", "a fox");
  auto film = generate("video/multi_function/veo_3p1_fast", "a fox that runs");
  auto refused = generate("image/multi_function/nano_banana", "a fox; please fail");
  EXPECT_EQ(outcome(picture), "complete_success png 768");
  EXPECT_EQ(outcome(film), "complete_success mp4 640 2000");
  EXPECT_EQ(outcome(refused), "complete_failure rule_bans_user_content");
}

TEST_F(Generation, TellsClientsWhereTheResultIs) {
  auto picture = generate("image/multi_function/nano_banana", "a fox");
  outcome(picture);
  auto status = get(fmt::format("{}/v1/jobs/job/{}", server.url(), picture));
  auto job = must(json::read<JobStatus>(status.body));
  ASSERT_TRUE(job.state.maybe_result) << status.body;
  EXPECT_THAT(get(job.state.maybe_result->media_links.cdn_url).body, testing::HasSubstr("PNG"));
}

}  // namespace
