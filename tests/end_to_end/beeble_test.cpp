// Edits a video at Beeble, from the request to the stored result.
#include <gmock/gmock.h>

#include "lib/random/random.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "tests/end_to_end/running_server.h"
#include "tests/testing/media.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

// The film fields begin with a comma because edit() inserts them directly after the token in its
// JSON object.
const std::string secret = "0123456789abcdef", film = R"(,"source_video_media_token":"m_film","prompt":"a")";

class BeebleEdit : public testing::Test {
 protected:
  BeebleEdit() {
    server.state->beeble = {outside.url(), "our key", server.url() + "/v1/webhooks/beeble?secret=" + secret};
    server.state->media_host = {outside.url(), true};
    for (auto [name, extension] : {std::pair<std::string, std::string>("film", ".mov"), {"look", ".png"}}) {
      make_media_file(server.db,
                      {{"public_bucket_directory_hash", name},
                       {"maybe_public_bucket_extension", extension},
                       {"file_size_bytes", 20'000'000}},  // Beeble gets the original anyway
                      MediaFileToken("m_" + name));
      outside.answer(
          "GET", bucket_paths::MediaFileBucketPath::from_object_hash(name, std::nullopt, extension).full_object_path(),
          {.body = name});
      outside.answer("POST", "/v1/uploads",
                     {.body = fmt::format(R"({{"id":"u","upload_url":"{}/put","beeble_uri":"beeble://{}"}})",
                                          outside.url(), name)});
    }
    outside.answer("PUT", "/put", {.status = 200});
    // Reads start when the request arrives, so a test can change the answer by assigning to it.
    outside.answer("POST", "/v1/switchx/generations", [this](auto&) { return start; });
  }

  http::Response edit(std::string_view fields) {
    return server.ask("POST", "/v1/generate/video/edit/beeble_switchx", server.signed_in(ann),
                      fmt::format(R"({{"uuid_idempotency_token":"{}"{}}})", token, fields));
  }
  int deliver(std::string body, const std::string& query = "?secret=" + secret) {
    return must(http::fetch({.method = "POST",
                             .url = fmt::format("{}/v1/webhooks/beeble{}", server.url(), query),
                             .body = std::move(body)}))
        .status;
  }
  std::vector<std::string> rows(std::string_view columns, std::string_view from) {
    // CONCAT_WS leaves out NULL columns, so a job without a failure reason reads "beeble_queue
    // pending" with no trailing blank.
    return must(Transactor(server.db).fetch_all<std::string>(
        fmt::format("SELECT CONCAT_WS(' ', {}) FROM {} ORDER BY id", columns, from)));
  }
  std::vector<std::string> jobs() { return rows("job_type, status, failure_reason", "generic_inference_jobs"); }

  http::Response start{.body = R"({"id":"b1","status":"in_queue"})"};
  std::string token = generate_random_uuid();
  StandIn outside;
  RunningServer server;
  UserToken ann = make_user(server.db);
};

TEST_F(BeebleEdit, EndsInAStoredVideo) {
  auto response =
      edit(R"(,"source_video_media_token":"m_film","reference_image_media_token":"m_look","prompt":" at night")");
  ASSERT_EQ(response.status, 200) << response.body;
  auto sent = outside.requests();
  // Each file takes three requests: download, request for an upload address, upload. The film has
  // indexes 0 to 2, the image 3 to 5, and the start of the job 6.
  ASSERT_EQ(sent.size(), 7);
  EXPECT_EQ(sent[1].body, R"({"filename":"m_film.mov"})");
  EXPECT_EQ(sent[2].body, "film");
  EXPECT_EQ(sent[2].headers.get("Content-Type"), "video/quicktime");
  // The image is named .jpg although its stored extension is .png.
  EXPECT_EQ(sent[4].body, R"({"filename":"m_look.jpg"})");
  EXPECT_EQ(sent[6].headers.get("x-api-key"), "our key");
  EXPECT_EQ(sent[6].body,
            one_line(fmt::format(R"({{"generation_type":"video","source_uri":"beeble://film","alpha_mode":"auto",
      "prompt":" at night","reference_image_uri":"beeble://look","max_resolution":1080,"callback_url":"{}",
      "idempotency_key":"{}"}})",
                                 *server.state->beeble.webhook_url, token)));
  EXPECT_THAT(rows("context_semantic_type", "prompt_context_items"), ElementsAre("vidref", "imgref"));

  outside.answer("GET", "/render",
                 {.body = make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:duration=1"}, ".mp4")});
  auto result = fmt::format(
      R"({{"id":"b1","status":"completed","output":{{"render":"{0}/render","alpha":"{0}/gone"}}}})", outside.url());
  // A repeated delivery is accepted but must not store the video again, so one row is expected
  // below. Nothing answers at /gone, which shows that a missing mask doesn't fail the job.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(deliver(result), 200);
  EXPECT_EQ(deliver(R"({"id":"b1","status":"failed"})"), 200);  // too late: the result stays
  EXPECT_THAT(jobs(), ElementsAre("beeble_queue complete_success"));
  EXPECT_THAT(rows("origin_product_category, maybe_frame_width, maybe_creator_user_token",
                   "media_files WHERE maybe_source_job_token IS NOT NULL"),
              ElementsAre("video_edit 80 " + ann.text));
}

// Beeble doesn't deliver a result again after the job was completed.
TEST_F(BeebleEdit, RetriesAMaskThatCouldNotBeDownloaded) {
  ASSERT_EQ(edit(film).status, 200);
  auto video = make_media({"-f", "lavfi", "-i", "color=size=16x16:rate=10:duration=1"}, ".mp4");
  outside.answer("GET", "/alpha", {.status = 503});
  // For /alpha this is the second answer, after the 503, so only a repeated download can get the
  // mask.
  for (auto path : {"/alpha", "/render"}) outside.answer("GET", path, {.body = video});
  EXPECT_EQ(deliver(fmt::format(
                R"({{"id":"b1","status":"completed","output":{{"render":"{0}/render","alpha":"{0}/alpha"}}}})",
                outside.url())),
            200);
  // One row for the rendered video and one for its mask.
  EXPECT_EQ(rows("token", "media_files WHERE maybe_source_job_token IS NOT NULL").size(), 2);
}

TEST_F(BeebleEdit, ExplainsWhyItDoesNotStart) {
  EXPECT_EQ(server.ask("POST", "/v1/generate/video/edit/beeble_switchx", {}, R"({"uuid_idempotency_token":""})").status,
            401);
  // Requests refused for their fields don't spend the token: the same one still reaches Beeble
  // below.
  EXPECT_THAT(edit("").body, HasSubstr("source_video_media_token is required"));
  EXPECT_THAT(edit(R"(,"source_video_media_token":"m_film","prompt":" \n")").body,
              HasSubstr("Either prompt or reference_image_media_token must be provided"));
  start = {.status = 400, .body = R"({"error":{"code":"VIDEO_TOO_MANY_FRAMES","message":"2400 of 1800"}})"};
  // The trailing blank is not part of the token.
  EXPECT_THAT(edit(R"(,"source_video_media_token":"m_film ","prompt":"a")").body,
              HasSubstr("Video has too many frames: 2400 (max: 1800); 2400 of 1800"));
  // The token is spent this time, although Beeble refused the job.
  EXPECT_THAT(edit(film).body, HasSubstr("repeated idempotency token"));

  token = generate_random_uuid();
  // Without a webhook address no result could come back, so the edit must fail before anything is
  // sent. The empty job list also covers the refused edits above.
  server.state->beeble.webhook_url = "";
  size_t sent = outside.requests().size();
  EXPECT_EQ(edit(film).status, 500);
  EXPECT_EQ(outside.requests().size(), sent);
  EXPECT_THAT(jobs(), IsEmpty());
}

TEST_F(BeebleEdit, UploadsOnlyMp4AndMovFiles) {
  const struct {
    std::optional<std::string> extension;
    // A stored extension decides alone, in any case of letters: .webm is refused even with the
    // type mp4. Without one the media type decides, and the general type "video" counts as .mp4.
    std::string type, uploaded_as;  // uploaded_as is empty if the video is refused
  } cases[] = {{".MP4", "video", ".MP4"},
               {".webm", "mp4", ""},
               {std::nullopt, "mov", ".mov"},
               {std::nullopt, "video", ".mp4"},
               {std::nullopt, "webm", ""}};
  for (const auto& [extension, type, uploaded_as] : cases) {
    // The new token also serves as the bucket hash, which gives each case its own path.
    token = generate_random_uuid();
    auto path = bucket_paths::MediaFileBucketPath::from_object_hash(token, std::nullopt, extension);
    outside.answer("GET", path.full_object_path(), {.body = "film"});
    auto source = make_media_file(
        server.db,
        {{"public_bucket_directory_hash", token}, {"maybe_public_bucket_extension", extension}, {"media_type", type}});
    size_t before = outside.requests().size();
    auto response = edit(fmt::format(R"(,"source_video_media_token":"{}","prompt":"a")", source));
    auto sent = outside.requests();
    if (uploaded_as.empty()) {
      EXPECT_THAT(response.body, HasSubstr("The source video must be an MP4 or MOV file")) << type;
      // The refusal comes before the download, so not even that request is sent.
      EXPECT_EQ(sent.size(), before);
    } else {
      ASSERT_EQ(response.status, 200) << response.body;
      // The request at index before is the download, and the next one asks for the upload address.
      EXPECT_EQ(sent[before + 1].body, fmt::format(R"({{"filename":"{}{}"}})", source, uploaded_as));
    }
  }
}

TEST_F(BeebleEdit, IsCompletedOnlyByBeeble) {
  ASSERT_EQ(edit(film).status, 200);
  std::string failed = R"({"id":"b1","status":"failed"})";
  // A missing, an empty and an almost equal secret; the last differs only in the case of its final
  // letter.
  for (auto query : {"", "?secret=", "?secret=0123456789abcdeF"}) EXPECT_EQ(deliver(failed, query), 401);
  EXPECT_EQ(deliver(R"({"id":"b2","status":"failed"})"), 404);
  // Invalid UTF-8, missing fields, an unfinished status, and a completed job without a video. None
  // of them may end the job, which is still pending below.
  for (auto body :
       {"\xff", "{}", R"({"id":"b1","status":"processing"})", R"({"id":"b1","status":"completed","output":{}})"})
    EXPECT_EQ(deliver(body), 500);
  outside.answer("GET", "/render", {.body = "twenty unknown bytes"});
  EXPECT_EQ(
      deliver(fmt::format(R"({{"id":"b1","status":"completed","output":{{"render":"{}/render"}}}})", outside.url())),
      500);
  EXPECT_THAT(jobs(), ElementsAre("beeble_queue pending"));
  // Four pages come from the bodies above and the fifth from the file of unknown type. The 401 and
  // 404 responses cause none.
  auto pages = server.wait_for_pages(5);
  ASSERT_EQ(pages.size(), 5);
  EXPECT_EQ(pages[0].title, "Beeble webhook parse failure: UTF-8 decode failed");
  EXPECT_EQ(pages[3].title, "Beeble webhook processing failed (job_id: b1)");
  EXPECT_THAT(*pages[4].description, HasSubstr("Could not determine file type for Beeble video (bytes: 20)"));

  EXPECT_EQ(deliver(failed), 200);
  // The delivery gave no reason, so a default text is stored.
  EXPECT_THAT(jobs(), ElementsAre("beeble_queue complete_failure Unknown Beeble error"));
  must(Transactor(server.db).execute("UPDATE generic_inference_jobs SET maybe_external_third_party = 'fal'"));
  EXPECT_EQ(deliver(failed), 404) << "it isn't Beeble's job";
  // With no secret in the configured address, a delivery without one must still be refused.
  server.state->beeble.webhook_url = server.url() + "/v1/webhooks/beeble";
  EXPECT_EQ(deliver(failed, ""), 401);
}

TEST_F(BeebleEdit, KeepsItsSecretOutOfLogsAlertsAndRows) {
  auto address = *server.state->beeble.webhook_url;
  // Starts before the first edit, so that everything logged from here on is searched.
  testing::internal::CaptureStderr();
  EXPECT_EQ(edit(film).status, 200);
  // Each answer repeats the callback address, secret included, in its message. The last has status
  // 200 but names no job, which must fail as well.
  for (auto [status, says] : {std::pair(400, "INVALID_CALLBACK_URL"), {422, "can't reach"}, {200, "no job"}}) {
    token = generate_random_uuid();
    start = {.status = status, .body = fmt::format(R"({{"error":{{"message":"{} {}"}}}})", says, address)};
    EXPECT_EQ(edit(film).status, 500);
  }
  EXPECT_TRUE(Transactor(server.db).execute("UPDATE generic_inference_jobs SET maybe_debug_log_event_token = 'e1'"));
  // The body is the bare address, so it ends up in the error about JSON that can't be parsed.
  EXPECT_EQ(deliver(address), 500);
  for (auto [status, answer] : {std::pair("processing", 500), {"failed", 200}})
    EXPECT_EQ(deliver(fmt::format(R"({{"id":"b1","status":"{}","error":"{}"}})", status, address)), answer);
  // An unknown path is logged too, and its query holds the secret after another parameter.
  EXPECT_EQ(deliver("{}", "/mistyped?a=b&secret=" + secret), 404);
  // Waits for the pages before the capture ends, so that log lines written until then are
  // included.
  auto pages = server.wait_for_pages(2);
  auto written = testing::internal::GetCapturedStderr();

  // Makes sure that the log was captured and holds the mistyped request; otherwise the search for
  // the secret could succeed on empty text.
  ASSERT_THAT(written, HasSubstr("POST /v1/webhooks/beeble/mistyped HTTP/1.1"));
  ASSERT_EQ(pages.size(), 2);
  for (const auto& page : pages) written += page.description.value_or("");
  written += debug(rows("message", "debug_logs")) +
             debug(rows("failure_reason, internal_debugging_failure_reason", "generic_inference_jobs"));
  EXPECT_THAT(written, testing::Not(HasSubstr(secret)));
}

}  // namespace
