/*
 * Sends videos and notes to the three video_info endpoints and checks the responses, the database
 * rows and the copies that reach the bucket. A few bytes of marks stand for a whole video where
 * only the detection matters, and a real clip is made where dimensions and encoder count. Rows are
 * compared as one joined string, whose last column is often the version, which shows whether a
 * second request updated the row or left it alone.
 */
#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr;

// 0x77 begins a CBOR text of 23 bytes.
const std::string seedance_marks =
    "BytePlus_ModelArk model_name\x77"
    "dreamina-seedance-2-0-x 2024-05-01T10:20:30Z";

class VideoInfoTest : public Uploads {
 protected:
  // The spaces around the file name let the tests see that it is trimmed.
  http::Response send_video(std::string endpoint, std::string bytes, const Fields& fields = {}) {
    return send_form("/v1/video_info/" + endpoint, form_of(fields, File{" clip.mp4 ", std::move(bytes)}));
  }
  // `fields` is pasted in behind the video token, so it has to be empty or begin with a comma.
  http::Response note(std::string fields) {
    return server.ask("POST", "/v1/video_info/notes", {{"boundfree", ""}},
                      R"({"uploaded_video_token":"uvt_1")" + fields + "}");
  }
  // CONCAT_WS skips NULL columns altogether, so an absent value leaves no gap between the bars.
  // Any number of rows other than one yields text such as "0 rows", which makes the comparison
  // fail with a readable message.
  std::string only_row(std::string_view columns, std::string_view table) {
    auto rows = must(
        Transactor(server.db).fetch_all<std::string>(fmt::format("SELECT CONCAT_WS('|', {}) FROM {}", columns, table)));
    return rows.size() == 1 ? rows[0] : fmt::format("{} rows", rows.size());
  }
};

TEST_F(VideoInfoTest, IdentifiesTheModelThatMadeAVideo) {
  // In the marks, the string literal is split after \x77 because the hex escape would otherwise
  // swallow the "d" that follows. The name behind it has the 23 bytes that this byte announces.
  auto seedance = send_video("read_only", seedance_marks).body;
  EXPECT_THAT(seedance, HasSubstr(one_line(R"({"success":true,"kind":"seedance","maybe_encoder":null,"maybe_seedance":{
      "platform":"byteplus","software_agent":"BytePlus_ModelArk","maybe_software_agent_version":null,
      "model_name":"dreamina-seedance-2-0-x","maybe_model_brand":"dreamina","maybe_model_version":"2.0","is_fast":false,
      "is_lite":false,"generated_at":"2024-05-01T10:20:30Z","maybe_generated_at_utc":"2024-05-01T10:20:30+00:00",)")));
  EXPECT_THAT(send_video("read_only", "kling-ai").body,
              HasSubstr(R"("maybe_dreamina":null,"maybe_kling":{"maybe_model_version":)"));
  EXPECT_EQ(send_video("read_only", "nothing").body,
            one_line(R"({"success":true,"kind":"unrecognized","maybe_encoder":null,
      "maybe_seedance":null,"maybe_veo":null,"maybe_sora":null,"maybe_dreamina":null,"maybe_kling":null})"));
  EXPECT_THAT(send_video("read_only", "").body, HasSubstr("empty file"));
  // None of the requests above may leave a row, since read_only stores nothing.
  EXPECT_EQ(only_row("token", "uploaded_videos"), "0 rows");
}

TEST_F(VideoInfoTest, StoresEachVideoOnce) {
  StandIn store;
  server.state->partner_video_bucket =
      must(BucketClientBuilder{"key", "secret", "region", "videos", store.url()}.build());
  // The marks are appended behind the end of the clip and are still found, while ffprobe can read
  // the dimensions and the encoder tag survives.
  auto video = make_media({"-f", "lavfi", "-i", "testsrc=size=480x360:duration=0.1"}, ".mp4") + seedance_marks;

  auto first = send_video("upload", video);  // succeeds although the bucket rejects the copy
  EXPECT_THAT(first.body, HasSubstr(R"("kind":"seedance","maybe_encoder":"Lavf)"));
  constexpr auto columns =
      "maybe_filename, maybe_width, maybe_resolution, maybe_detected_model_family, maybe_detected_model_type, version";
  // 480x360 makes 172,800 pixels, hence half_k. The final 0 is the version of a row that was never
  // updated.
  EXPECT_EQ(only_row(columns, "uploaded_videos"), "clip.mp4|480|half_k|seedance|seedance_2p0_bp|0");
  auto report = only_row("maybe_report", "uploaded_videos");
  EXPECT_THAT(report, testing::StartsWith("Seedance(\n    SeedanceInfo {\n        platform: BytePlus,\n"));
  EXPECT_THAT(report, HasSubstr("        model_version: Some(\n            \"2.0\",\n        ),\n"));
  // Each single dot in the pattern below stands for one directory named by one character of the
  // checksum.
  auto copy = store.requests().at(0);
  EXPECT_THAT(copy.path,
              testing::MatchesRegex("/videos/uploads/././././" + sha1_hash_bytes_as_crockford(video) + ".mp4"));
  EXPECT_TRUE(copy.body == video);

  // The same bytes give the same token, so the bodies are equal. The blank file name replaces the
  // stored one by NULL, which drops out of the joined row, and the version rises to 1.
  EXPECT_EQ(send_video("upload", video, {{"maybe_filename", " "}}).body, first.body);
  EXPECT_EQ(only_row(columns, "uploaded_videos"), "480|half_k|seedance|seedance_2p0_bp|1");

  // The photo is sent with its geotags and stripped here only afterwards, so the comparison shows
  // that the copy in the bucket was stripped in the same way.
  auto photo = make_geotagged_photo();
  send_video("upload", photo);
  remove_geotags_from_bytes(photo);
  EXPECT_TRUE(store.requests().back().body == photo);
}

TEST_F(VideoInfoTest, NotesAreReplacedAsAWhole) {
  auto first = note(
      R"(,"maybe_reported_model_type":"preview_model","maybe_comments":" odd ","maybe_email_address":" ","was_scammed":true)");
  constexpr auto columns =
      "uploaded_video_token, maybe_reported_model_type, maybe_website, maybe_comments, maybe_email_address, "
      "was_scammed, version";
  // The website and the blank email address are NULL and drop out. The 1 is was_scammed and the 0
  // is the version.
  EXPECT_EQ(only_row(columns, "uploaded_video_notes"), "uvt_1|seedance_2p0|odd|1|0");
  auto token = only_row("token", "uploaded_video_notes");
  EXPECT_THAT(first.body, HasSubstr(token));
  EXPECT_EQ(note(R"(,"maybe_website":"krea","maybe_uploaded_video_note_token":")" + token + '"').body, first.body);
  // The model type and the comment are gone and was_scammed is back to 0, although the second
  // request mentioned none of them.
  EXPECT_EQ(only_row(columns, "uploaded_video_notes"), "uvt_1|krea|0|1");
}

TEST_F(VideoInfoTest, AllEndpointsShareOneRateLimit) {
  // Allows one request per hour, so the first one uses up the budget for the other two endpoints.
  // The last request doesn't use note(), which would add its "boundfree" header.
  server.state->rate_limiters.video_info_read_only = {
      {server.state->redis, 1, std::chrono::hours(1)}, "video_info", true};
  counts_for_limits = true;
  EXPECT_EQ(send_video("read_only", "x").status, 200);
  EXPECT_EQ(send_video("upload", "x").status, 429);
  EXPECT_EQ(server.ask("POST", "/v1/video_info/notes", {}, R"({"uploaded_video_token":"uvt_1"})").status, 429);
}

}  // namespace
