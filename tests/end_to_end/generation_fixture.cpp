/*
 * Orders generations from a running server over HTTP as a signed-in user with a filled wallet, and
 * reads what became of them. Both ways to generate only build a body, which `order` posts to get
 * the job's token. With that token, `outcome` polls the database until the job has ended, and
 * `fetch_result` asks the server for the link and downloads the file. `fetch_result` doesn't wait,
 * so `outcome` has to come first.
 */
#include "tests/end_to_end/generation_fixture.h"

#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"
#include "lib/random/random.h"
#include "service/media_storage/media_storage.h"

namespace {

struct Accepted {
  InferenceJobToken inference_job_token;
};

// The part of a job's status that the tests read.
struct Links {
  std::string cdn_url;
};
struct JobResult {
  Links media_links;
};
// The result stays empty while a job has none, which `fetch_result` reports as text instead of
// failing.
struct JobState {
  std::optional<JobResult> maybe_result;
};
struct JobStatus {
  JobState state;
};

}  // namespace

GenerationFixture::GenerationFixture() { make_wallet(server.db, ann, credits); }

// Every call has a new UUID, so equal prompts count as separate orders. The prompt isn't escaped
// and must not contain quotation marks or backslashes.
InferenceJobToken GenerationFixture::generate(std::string_view model, std::string_view prompt) {
  return order(fmt::format("generate/{}", model),
               fmt::format(R"({{"uuid_idempotency_token":"{}","prompt":"{}"}})", generate_random_uuid(), prompt));
}

// `fields` are raw JSON members without braces. At least one is needed, because a comma precedes
// them.
InferenceJobToken GenerationFixture::generate_unified(std::string_view kind, std::string_view fields) {
  return order(fmt::format("omni_gen/generate/{}", kind),
               fmt::format(R"({{"idempotency_token":"{}",{}}})", generate_random_uuid(), fields));
}

InferenceJobToken GenerationFixture::order(std::string_view path, std::string body) {
  auto headers = server.signed_in(ann);
  headers.add("Content-Type", "application/json");
  auto answer = must(http::fetch({.method = "POST",
                                  .url = fmt::format("{}/v1/{}", server.url(), path),
                                  .headers = headers,
                                  .body = std::move(body)}));
  // An ASSERT can't be used in a function that returns a value, so this prints the server's answer
  // before the parsing below fails on it.
  EXPECT_EQ(answer.status, 200) << answer.body;
  return must(json::read<Accepted>(answer.body)).inference_job_token;
}

// CONCAT_WS skips nulls, so a picture 80 pixels wide gives "complete_success png 80". The LEFT
// JOIN keeps failed jobs, which have no file. After 60 seconds the text says that the job is still
// pending, so a comparison fails readably.
std::string GenerationFixture::outcome(const InferenceJobToken& job) {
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

// Stores the picture directly, without an upload request, as a file that the ordering user owns.
MediaFileToken GenerationFixture::upload_picture(std::string_view png) {
  auto file = must(TemporaryFile::create(png));
  return must(store_media_file(server.state->mysql, server.state->public_bucket,
                               {.file = file.path(),
                                .prefix = "image_",
                                .extension = ".png",
                                .row = {.media_type = MediaFileType::Png,
                                        .origin_category = MediaFileOriginCategory::Upload,
                                        .media_class = MediaFileClass::Image,
                                        .maybe_mime_type = "image/png",
                                        .maybe_creator_user_token = ann}}));
}

// Names no user, so it expects the fixture's wallet to be the only one.
uint64_t GenerationFixture::balance() {
  return must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets"));
}

std::string GenerationFixture::fetch_result(const InferenceJobToken& job) {
  auto status = must(http::fetch({.url = fmt::format("{}/v1/jobs/job/{}", server.url(), job)}));
  auto result = must(json::read<JobStatus>(status.body)).state.maybe_result;
  if (!result) return "no result in " + status.body;
  return must(http::fetch({.url = result->media_links.cdn_url})).body;
}
