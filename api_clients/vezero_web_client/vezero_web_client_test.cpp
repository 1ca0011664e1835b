#include <gmock/gmock.h>

#include "api_clients/vezero_web_client/audio_tasks.h"
#include "api_clients/vezero_web_client/image_tasks.h"
#include "api_clients/vezero_web_client/video_tasks.h"
#include "api_clients/vezero_web_client/wan_tasks.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

namespace {

using enum VezeroModelType;
using enum VezeroOutputResolution;
using enum Wan3p0TaskKind;
using testing::HasSubstr, testing::MatchesRegex;

// Wraps a payload in the envelope of a batch with a single call. The payload is inserted as it
// stands, so it must be JSON already; a string has to bring its own quotes.
std::string batch_answer(std::string_view payload) {
  return fmt::format(R"([{{"result":{{"data":{{"json":{}}}}}}}])", payload);
}

class VezeroTest : public testing::Test {
 protected:
  VezeroTest() {
    // The handler reads the member when a request arrives instead of copying it now, so a test can
    // assign a new answer after the constructor has run.
    site.answer("POST", "/api/trpc/workflow.runTask", [this](auto&) { return answer; });
  }

  // The request was sent while the arguments were evaluated, so it is the last one the site
  // recorded. `params` holds the members of apiParams without the outer braces, which the format
  // string adds. Comparing the whole body also catches a field that should have been left out and
  // a changed order of fields.
  void expect_sent(const VezeroTaskResult& result, std::string_view business_type, std::string_view params) {
    // On a failed result this leaves just the helper, and the test goes on with its next
    // expectation.
    ASSERT_TRUE(result) << result.error().display();
    EXPECT_EQ(site.requests().back().body,
              fmt::format(R"({{"0":{{"json":{{"businessType":"{}","apiParams":{{{}}}}}}}}})", business_type,
                          one_line(params)));
  }

  // Must stay above `client`, whose initializer calls site.url(); members are initialized in the
  // order of their declaration.
  StandIn site;
  // The answer to a successful order. It has no taskIds, which is fine because that field is
  // optional, but violationWarning must be present even when it is false: ClassifiesErrorResponses
  // expects a parse error without it.
  http::Response answer{
      .body = batch_answer(R"({"taskId":"t","orderId":"o","orderIds":["o","p"],"violationWarning":false})")};
  VezeroWebClient client{{site.url(), "https://cdn.example"}, "session=ours"};
};

TEST_F(VezeroTest, SendsTheHeadersOfABrowser) {
  EXPECT_THAT(*must(workflow_run_task(client, {})).order_ids, testing::ElementsAre("o", "p"));
  auto sent = site.requests().at(0);
  // Joining the names into one string lets a single substring check cover the order of the headers
  // and that nothing stands between them, not just their presence.
  std::string names;
  for (const auto& header : sent.headers) names += header.name + " ";
  EXPECT_THAT(names, HasSubstr("User-Agent Accept Accept-Language Accept-Encoding Referer Content-Type x-trpc-source "
                               "Origin Connection Cookie Sec-Fetch-Dest Sec-Fetch-Mode Sec-Fetch-Site Priority TE"));
  EXPECT_EQ(sent.headers.get("Cookie"), "session=ours");
  EXPECT_EQ(sent.query, "batch=1");
}

TEST_F(VezeroTest, WritesTheTaskOfEachVideoModel) {
  // The default model gets its aspect ratio under the name `resolution`. A start frame without
  // references means keyframe mode.
  expect_sent(workflow_run_task(
                  client, {.prompt = "p", .aspect_ratio = VezeroAspectRatio::Portrait9x16, .start_frame_url = "s"}),
              "wan22-video-generation",
              R"("prompt":"p","resolution":"9:16","contentMode":"normal","model":"seedance-20",
              "duration":"5s","mode":"keyframe","outputResolution":"720p","uploadedUrls":["s"])");
  // The model has no 4K rate, so 720p is sent. The references switch it to reference mode, which
  // drops the start frame, and the video comes before the image in uploadedUrls. An explicit false
  // for audio is sent, whereas an unset value would be omitted.
  expect_sent(workflow_run_task(client, {.model_type = Seedance2Mini,
                                         .output_resolution = FourK,
                                         .batch_count = 8,
                                         .start_frame_url = "s",
                                         .reference_image_urls = {"i"},
                                         .reference_video_urls = {"v"},
                                         .use_face_blur_hack = true,
                                         .high_bitrate = true,
                                         .maybe_generate_audio = false}),
              "seedance20-mini-video-generation", R"("prompt":"","aspectRatio":"16:9","contentMode":"normal",
              "model":"seedance2.0-mini","duration":"5s","mode":"reference","outputResolution":"720p","faceBlurMode":"on",
              "uploadedUrls":["v","i"],"batchCount":8,"bitrate_mode":"high","generate_audio":false)");
  // An end frame alone is enough for keyframe mode, in which this model gets no aspect ratio. The
  // frame appears in both imageUrls and uploadedUrls, and faceBlurMode is sent although the
  // request doesn't set it.
  expect_sent(
      workflow_run_task(
          client, {.model_type = Seedance2p5, .end_frame_url = "e", .maybe_output_format = VezeroOutputFormat::Mov}),
      "seedance25-preview-video-generation", R"("prompt":"","contentMode":"normal","model":"seedance2-5",
              "duration":"5s","mode":"keyframe","outputResolution":"720p","faceBlurMode":"off","imageUrls":["e"],
              "uploadedUrls":["e"],"output_format":"mov")");
  // Here videos have their own list instead of joining uploadedUrls, and the wish for audio isn't
  // passed on to this model.
  expect_sent(workflow_run_task(client, {.model_type = Seedance2p5Preview,
                                         .reference_image_urls = {"i"},
                                         .reference_video_urls = {"v"},
                                         .reference_audio_urls = {"a"},
                                         .maybe_generate_audio = true}),
              "seedance25-preview-video-generation", R"("prompt":"","aspectRatio":"16:9","contentMode":"normal",
              "model":"seedance2-5-preview","duration":"5s","mode":"reference","outputResolution":"720p",
              "faceBlurMode":"off","imageUrls":["i"],"videoUrls":["v"],"uploadedUrls":["i"],"audioUrls":["a"])");
  // This model gets happyhorseMode in place of mode; it is i2v because there is an uploaded frame.
  expect_sent(workflow_run_task(client, {.model_type = HappyHorse1p0, .start_frame_url = "s"}),
              "happyhorse-video-generation", R"("prompt":"","aspectRatio":"16:9","contentMode":"normal",
              "model":"happyhorse1.0","duration":"5s","happyhorseMode":"i2v","outputResolution":"720p",
              "faceBlurMode":"off","uploadedUrls":["s"])");
  // generate_video() sends pixels where workflow_run_task() would send the ratio. A character is
  // enough for reference mode, and uploadedUrls is left out because there are no files.
  expect_sent(generate_video(client, {.model_type = Seedance2Fast, .character_ids = {{"c"}}}), "wan22-video-generation",
              R"("prompt":"","resolution":"1280x720","contentMode":"normal","model":"seedance2-fast","duration":"5s",
              "mode":"reference","outputResolution":"720p","characterIds":["c"])");
  // The first reference video is expected twice: alone in videoUrl and again at the head of
  // videoUrls.
  expect_sent(generate_wan_3p0(
                  client, {.kind = RefToVideo, .is_prime = true, .maybe_seed = 7, .reference_video_urls = {"v", "w"}}),
              "wan3-video-generation",
              R"("model":"wan3.0-prime-ref-to-video","contentMode":"normal","faceBlurMode":"off",
              "prompt":"","mode":"reference","aspectRatio":"16:9","duration":"5s","outputResolution":"720p","seed":7,
              "videoUrl":"v","videoUrls":["v","w"])");
}

TEST_F(VezeroTest, WritesImageAndAudioTasks) {
  // Several options change their name or form on the way: the negative prompt becomes `no`, raw
  // mode becomes the style "raw", and the quality is written as the number 0.25.
  expect_sent(generate_image(client, {.prompt = "p",
                                      .negative_prompt = "n",
                                      .weird = 2,
                                      .chaos = 3,
                                      .quality = VezeroMidjourneyQuality::Quarter,
                                      .raw_mode = true,
                                      .batch_count = 4}),
              "midjourney-image-generation",
              R"("prompt":"p","aspectRatio":"1:1","resolution":"2k","model":"midjourney-v7",
              "chaos":3,"weird":2,"quality":0.25,"style":"raw","no":"n","batchCount":4)");
  expect_sent(generate_seedream_5p0_pro(client, {.reference_image_urls = {"i"}}), "seedream-5-pro-image-generation",
              R"("prompt":"","aspectRatio":"auto","resolution":"2k","model":"seedream-5.0-pro","uploadedUrls":["i"])");
  // Fifteen images are refused. The error gives their count in place of the URLs.
  EXPECT_THAT(generate_seedream_5p0_pro(client, {.reference_image_urls = VezeroUrls(15)}).error().display(),
              HasSubstr(R"(raw_value: "15 urls")"));
  expect_sent(generate_suno_music(client, {.style_tags = "pop"}), "suno-music-generation",
              R"("model":"suno-music","prompt":"","custom":false,"instrumental":false,"mv":"chirp-v5-5","tags":"pop",
              "generateVideo":false,"isStorage":true)");
  expect_sent(generate_suno_remix(client, {.music_id = "m"}), "suno-remix-generation",
              R"("model":"suno-remix","prompt":"","musicId":"m","custom":false,"keepLyrics":false,"mv":"chirp-v5-5",
              "isStorage":true)");
  expect_sent(
      generate_suno_sound(client, {.bpm = 90}), "suno-sounds-generation",
      R"("model":"suno-sounds","prompt":"","mv":"chirp-v5-5","type":"one-shot","bpm":90,"key":"C","isStorage":true)");
  // The start of the sample is written as 0 although the request leaves it unset.
  expect_sent(
      generate_suno_sample(client, {.audio_url = "a", .chop_sample_end_seconds = 9}), "suno-sample-generation",
      R"("model":"suno-sample","prompt":"","audioUrl":"a","chopSampleStartS":0,"chopSampleEndS":9,"custom":false,
              "instrumental":false,"autoLyrics":true,"mv":"chirp-v5-5","isStorage":true)");
}

TEST_F(VezeroTest, ClassifiesErrorResponses) {
  // `says` is a part of the displayed error. The two bodies about the prompt differ in status
  // alone, which shows that the status must be 400 for that rule. The bare array message shows
  // that the field's name is needed too. The last three answers have status 200 and must still end
  // as errors.
  struct {
    int status;
    std::string body, says;
  } cases[] = {
      {400, "CREDITS NOT ENOUGH",
       R"(VezeroWebSpecificApiError: BillingError { status_code: 400, body: "CREDITS NOT ENOUGH" })"},
      {400, R"("prompt": String must contain at most)", "VezeroWebBadRequestApiError: PromptIsTooLong { raw_body: "},
      {422, R"("prompt": String must contain at most)", "UncategorizedBadResponseWithStatusAndBody { status_code: 422"},
      {400, R"("uploadedUrls": Array must contain at most)", "TooManyUrls"},
      {400, "Array must contain at most", "Uncategorized"},
      {200, "[]", R"(VezeroWebGenericApiError: UnexpectedResponseShape { explanation: "Empty batch response array")"},
      {200, batch_answer(R"({"taskId":"t","orderId":"o"})"), "ResponseParseErrorWithBody"},
      {200, batch_answer(R"({"taskId":"t","orderId":"o","violationWarning":true})"), "VideoGenerationViolation"},
  };
  for (const auto& [status, body, says] : cases) {
    // Takes effect for the next request, because the fixture's handler reads this member at that
    // time.
    answer = {.status = status, .body = body};
    auto result = workflow_run_task(client, {});
    ASSERT_FALSE(result) << body;
    EXPECT_THAT(result.error().display(), HasSubstr(says));
  }
}

TEST_F(VezeroTest, UploadsToTheSignedAddressWithoutCookies) {
  // The payload is a bare JSON string, hence the quotes added around the URL. Its escaped space
  // and its query let the test see what upload_file() does with both.
  site.answer("POST", "/api/trpc/uploads.signedUploadUrl",
              {.body = batch_answer('"' + site.url() + "/a%20b.png?key=k\"")});
  // The two answers to the same address are used in order: the first upload succeeds and the
  // second is refused.
  site.answer("PUT", "/a%20b.png", {.status = 200});
  site.answer("PUT", "/a%20b.png", {.status = 403});
  auto file = must(TemporaryFile::create("pixels"));

  auto prepared = must(prepare_file_upload(client, "png"));
  // A folder of eight digits, then thirteen digits, a dash and eight hex digits before the
  // extension.
  EXPECT_THAT(prepared.material_path, MatchesRegex("materials/[0-9]{8}/[0-9]{13}-[0-9a-f]{8}\\.png"));
  // The public URL is the CDN host plus the path of the signed URL. The query is dropped, and %20
  // must be neither decoded nor escaped again.
  EXPECT_EQ(must(upload_file(client.host, prepared.upload_url, file.path())), "https://cdn.example/a%20b.png");
  // Request 0 asked for the signed URL, so the upload is request 1.
  auto put = site.requests().at(1);
  EXPECT_EQ(put.body, "pixels");
  EXPECT_EQ(put.query, "key=k");
  // The session cookie belongs to the site's own pages and must not go along to the signed
  // address.
  EXPECT_FALSE(put.headers.get("Cookie") || put.headers.get("Content-Type"));

  EXPECT_EQ(upload_file(client.host, prepared.upload_url, file.path()).error().status, 403);
  // A path without scheme and host can't be split into a server and a path, so it must fail as a
  // URL error.
  EXPECT_EQ(upload_file(client.host, "/bare", file.path()).error().kind, ApiFailure::Kind::UrlParseError);

  // Cuts off everything before the dash, which includes the time. Comparing whole paths would
  // succeed whenever the clock had moved on, even if the random part were constant.
  auto random_part = [](const PreparedVezeroUpload& upload) {
    return upload.material_path.substr(upload.material_path.find('-'));
  };
  EXPECT_NE(random_part(prepared), random_part(must(prepare_file_upload(client, "png"))))
      << "uploads that begin in the same millisecond would replace each other";
}

TEST(VezeroCosts, FollowThePartnersRates) {
  // Uses the default pricing, which the first case shows to be Standard: 5 seconds at 3790 make
  // 18950 hundredths, or 189.5 credits.
  auto video = [](const WorkflowRunTaskRequest& request) { return calculate_costs(request).total; };
  struct {
    // Some cases rest on a fallback. 1080p for Seedance2Fast is priced as 720p: 2100 * 5 is 105
    // credits. Seedance2p5 with a video of unknown length bills 5 + 30 seconds at 35 credits, and
    // with 2 input seconds it bills 5 + 4.
    VezeroCostAmount cost;
    double credits;
    uint64_t cents;
  } cases[] = {
      {video({}), 189.5, 78},
      {calculate_costs(WorkflowRunTaskRequest{}, VezeroPricing::Alternate).total, 200, 104},
      {video({.batch_count = 2, .reference_video_urls = {"v"}}), 454.8, 188},
      {video({.model_type = Seedance2Fast, .output_resolution = TenEightyP}), 105, 44},
      {video({.model_type = Seedance2p5}), 295, 122},
      {video({.model_type = Seedance2p5, .reference_video_urls = {"v"}}), 35 * 35, 504},
      {video({.model_type = Seedance2p5, .reference_video_urls = {"v"}, .total_input_seconds = 2}), 35 * 9, 130},
      {video({.model_type = Seedance2p5Preview, .batch_count = 8, .reference_video_urls = {"v"}}), 3370.4, 1387},
      {video({.model_type = HappyHorse1p0, .output_resolution = TenEightyP}), 330, 136},
      {calculate_costs(
           GenerateWan3p0Request{.is_prime = true, .output_resolution = TenEightyP, .duration_seconds = 10}),
       776.6, 320},
      {calculate_costs(VezeroGenerateImageRequest{.batch_count = 4}), 48, 20},
  };
  for (const auto& [cost, credits, cents] : cases) {
    EXPECT_DOUBLE_EQ(cost.vezero_credits, credits);
    EXPECT_EQ(cost.usd_cents_ceil, cents) << credits;
    // Holds because none of these costs comes to a whole number of cents. A new case that divides
    // evenly would have a floor equal to its ceiling and fail here.
    EXPECT_EQ(cost.usd_cents_floor, cents - 1) << credits;
  }
}

TEST(Wan3p0, RejectsWhatExceedsTheModelsLimits) {
  std::string longest;
  // The letter takes two bytes in UTF-8, so this prompt has 20000 characters but 40000 bytes.
  // Accepting it shows that the limit counts characters.
  for (int i = 0; i < 20000; ++i) longest += "é";
  EXPECT_TRUE(build_api_params({.prompt = longest}));
  // Some requests break several rules at once, so the expected reason also fixes the order of the
  // checks: the first has a duration of 1 and no start frame, but the end frame is reported.
  // Limits are tested one step beyond the edge, such as 15001 milliseconds. The image marked "not
  // sent" doesn't count as media, so the blank prompt is refused.
  std::pair<GenerateWan3p0Request, std::string> cases[] = {
      {{.kind = ImageToVideo, .duration_seconds = 1, .maybe_end_frame_url = "e"},
       "an end frame requires a start frame"},
      {{.duration_seconds = 31}, "must be between 2 and 30"},
      {{.maybe_seed = 1u << 31}, "must be between 0 and 2147483647"},
      {{.prompt = longest + "."}, "must not exceed 20000 characters"},
      {{.kind = RefToVideo, .reference_audio_urls = VezeroUrls(6)}, "at most 5 items are supported"},
      {{.kind = ImageToVideo}, "image-to-video requires a start frame"},
      {{.prompt = " ", .reference_image_urls = {"not sent"}}, "a prompt is required when no media is supplied"},
      {{.kind = RefToVideo, .reference_image_urls = {" "}}, "media URLs must not be empty"},
      {{.kind = RefToVideo, .reference_video_urls = {"v"}, .maybe_total_reference_video_duration_millis = 15001},
       "reference videos must each be 1-15s and total at most 15s"},
      {{.kind = RefToVideo, .duration_seconds = 30, .reference_video_urls = {"v"}},
       "reference-video duration plus output duration must not exceed 30s"},
  };
  for (const auto& [request, reason] : cases) {
    auto params = build_api_params(request);
    // A request that is wrongly accepted yields an empty string, so the failure shows which reason
    // was expected.
    EXPECT_EQ(params ? "" : params.error().message, reason);
  }
}

}  // namespace
