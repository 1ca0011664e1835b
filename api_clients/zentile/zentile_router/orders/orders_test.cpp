#include <gmock/gmock.h>

#include "api_clients/fal_client/fal_client.h"
#include "api_clients/vezero_web_client/vezero_web_error.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using enum RouterProvider;
using Kind = ZentileRouterError::Kind;
using Tokens = std::vector<MediaFileToken>;
using Urls = std::vector<std::string>;

class RouterOrderTest : public testing::Test {
 protected:
  RouterOrderTest() {
    // Each body names its path, so a test can tell from an upload which file was copied.
    for (auto name : {"/a.PNG", "/b", "/c.mp3"}) cdn.answer("GET", name, {.body = fmt::format("bytes of {}", name)});
    // The names cover an upper-case extension with a query, no extension and an audio file. The
    // token "gone" has a URL but no answer, so downloading it gives status 404.
    for (auto [token, name] : {std::pair{"a", "/a.PNG?v=1"}, {"b", "/b"}, {"c", "/c.mp3"}, {"gone", "/gone"}})
      context.media_urls[MediaFileToken(token)] = cdn.url() + name;
  }

  // Plays Vezero, with a separate address for each upload, and accepts every task.
  void play_vezero() {
    // Each request for an upload address gets the next place, so the number in an uploaded URL
    // shows the order of the uploads. From the fourth on, place 3 is repeated.
    for (int place = 1; place <= 3; ++place) {
      provider.answer("POST", "/api/trpc/uploads.signedUploadUrl",
                      vezero_answer(fmt::format(R"("{}/{}")", provider.url(), place)));
      provider.answer("PUT", fmt::format("/{}", place), {.status = 200});
    }
    provider.answer("POST", "/api/trpc/workflow.runTask",
                    vezero_answer(R"({"taskId":"t1","orderId":"o1","orderIds":["o1","o2"],"violationWarning":false})"));
  }
  // Wraps a value in the envelope of a batch with one call: the value 1 becomes
  // [{"result":{"data":{"json":1}}}]. Doubled braces stand for single ones in the format string.
  static http::Response vezero_answer(std::string_view json) {
    return {.body = fmt::format(R"([{{"result":{{"data":{{"json":{}}}}}}}])", json)};
  }

  // Finalizes every request, which does nothing for orders without drafts. The first error of the
  // three steps is returned.
  RouterResult<GenerationResponse> generate(const auto& builder) {
    auto request = TRY(build2(builder));
    TRY(request.finalize(client, context));
    return request.send_request(client);
  }

  // Keeps the order in which the requests arrived, which the tests compare.
  Urls bodies(std::string_view method) {
    Urls found;
    for (const auto& request : provider.requests())
      if (request.method == method) found.push_back(request.body);
    return found;
  }

  // The servers must be declared before the settings and the client, whose initializers use the
  // provider's address.
  StandIn provider, cdn;
  ProviderSettings settings{provider.url(), "key", "https://lumora.test/webhook"};
  RouterClient client{settings, settings, settings, VezeroWebClient{{provider.url(), "https://cdn"}, "cookies"},
                      ZentileClient{provider.url(), {"v", "s"}}};
  DraftContext context;
};

TEST_F(RouterOrderTest, SendsToFalAndReportsWhenOurBalanceIsSpent) {
  GenerateImageRequestBuilder image{.model = CommonImageModel::GptImage2,
                                    .provider = Fal,
                                    .aspect_ratio = CommonAspectRatio::Wide,
                                    .resolution = CommonResolution::FourK};
  provider.answer("POST", "/openai/gpt-image-2", {.body = R"({"request_id":"r","gateway_request_id":"g"})"});
  auto response = generate(image).value();
  EXPECT_EQ(std::tuple(response.provider, response.id, response.gateway_request_id), std::tuple(Fal, "r", "g"));
  // The ratio and the resolution together become a size in pixels.
  EXPECT_THAT(bodies("POST"), ElementsAre(HasSubstr(R"("image_size":{"width":3840,"height":2160})")));

  GenerateImageRequestBuilder older_image{.model = CommonImageModel::FluxPro11, .provider = Fal};
  GenerateVideoRequestBuilder older_video{.model = CommonVideoModel::Sora2, .provider = Fal};
  // Both older models get the same refusal, so the different errors below come from the form of
  // the order alone.
  for (auto path : {"/fal-ai/flux-pro/v1.1", "/fal-ai/sora-2/text-to-video"})
    provider.answer("POST", path, {.status = 403, .body = "no balance"});
  EXPECT_EQ(generate(older_image).error().display(),
            "Provider billing error: Fal provider error: FalErrorPlus::FalBillingError: no balance");
  // An older video keeps the kind Provider, but the attached FalError still tells that it is about
  // billing.
  auto error = generate(older_video).error();
  EXPECT_EQ(error.kind, Kind::Provider);
  EXPECT_TRUE(error.provider_error<FalError>()->is_billing_error());

  // The webhook is checked before submitting and the account before that, so the last two attempts
  // fail without a request. That leaves the three counted at the end.
  client.fal->webhook_url.reset();
  EXPECT_THAT(generate(older_video).error().display(), HasSubstr("only supports webhook dispatch"));
  client.fal.reset();
  EXPECT_EQ(generate(image).error().display(), "Client error: Fal client is not configured on the RouterClient");
  EXPECT_EQ(provider.requests().size(), 3);
}

TEST_F(RouterOrderTest, CopiesADraftsMediaToVezeroInOrder) {
  play_vezero();
  auto copy = TemporaryFile::create("bytes on disk").value();
  // The copy on disk differs from what the server would return, which shows that it was used. The
  // second path doesn't exist, so that file has to be downloaded after all.
  context.predownloaded_files = {{cdn.url() + "/b", copy.path()}, {cdn.url() + "/c.mp3", "/no/such/file"}};
  context.vezero_character_ids[CharacterToken("character_1")] = "partner id";
  auto request = build2(GenerateVideoRequestBuilder{.model = CommonVideoModel::Seedance2p0,
                                                    .provider = VezeroWeb,
                                                    .reference_images = Tokens{MediaFileToken("a")},
                                                    .reference_videos = Tokens{MediaFileToken("b")},
                                                    .reference_audio = Urls{cdn.url() + "/c.mp3"},
                                                    .reference_character_tokens = {{CharacterToken("character_1")}},
                                                    .video_batch_count = 2})
                     .value();
  // The price is known while the request is still a draft, before any media are copied.
  EXPECT_EQ(request.estimate_cost().cost_in_credits, 455);
  // Sending a draft too early is refused as invalid input, and the draft can still be finalized
  // afterwards.
  EXPECT_EQ(request.send_request(client).error().kind, Kind::InvalidInput);
  ASSERT_TRUE(request.finalize(client, context));
  auto response = request.send_request(client).value();

  // The id of the response is the first order, not the task.
  EXPECT_EQ(std::tuple(response.id, response.task_id, response.all_ids), std::tuple("o1", "t1", Urls{"o1", "o2"}));
  // The uploads go image, video, audio, whatever the origin of the bytes.
  EXPECT_THAT(bodies("PUT"), ElementsAre("bytes of /a.PNG", "bytes on disk", "bytes of /c.mp3"));
  // The extension comes from the URL without its query and in lower case, and is .jpg for a URL
  // without one. In the task the video precedes the image, although the image was uploaded first,
  // so place 2 comes before place 1.
  EXPECT_THAT(bodies("POST"),
              ElementsAre(HasSubstr(".png\""), HasSubstr(".jpg\""), HasSubstr(".mp3\""),
                          HasSubstr(R"("characterIds":["partner id"],"uploadedUrls":["https://cdn/2","https://cdn/1"],)"
                                    R"("audioUrls":["https://cdn/3"],"batchCount":2)")));
  EXPECT_FALSE(request.debug().contains("cookies"));
}

TEST_F(RouterOrderTest, AddsTheCopiedMediaToEachKindOfVezeroTask) {
  play_vezero();
  MediaListRef one = Tokens{MediaFileToken("a")};
  // The task is the last POST, after the request for an upload address. A failed assertion leaves
  // only this lambda, not the whole test.
  auto expect_task = [&](const auto& builder, std::string_view part) {
    ASSERT_TRUE(generate(builder));
    EXPECT_THAT(bodies("POST").back(), HasSubstr(part));
  };
  // Each task uploads one file, so the place rises from 1 to 3 with the first three tasks.
  expect_task(
      GenerateVideoRequestBuilder{
          .model = CommonVideoModel::Wan3p0, .provider = VezeroWeb, .start_frame = MediaFileToken("a")},
      R"("uploadedUrls":["https://cdn/1"])");
  expect_task(
      GenerateAudioRequestBuilder{
          .model = CommonAudioModel::SunoRemix, .provider = VezeroWeb, .prompt = "p", .audio_references = one},
      R"("audioUrl":"https://cdn/2")");
  // Without a range in the request, the sample runs from 0 to 30 seconds.
  expect_task(
      GenerateAudioRequestBuilder{
          .model = CommonAudioModel::SunoSample, .provider = VezeroWeb, .prompt = "p", .audio_references = one},
      R"("audioUrl":"https://cdn/3","chopSampleStartS":0,"chopSampleEndS":30)");
  // The three places are used up by now, so both images get the repeated place 3.
  for (auto model : {CommonImageModel::Midjourney8, CommonImageModel::Seedream5p0Pro})
    expect_task(GenerateImageRequestBuilder{.model = model, .provider = VezeroWeb, .image_inputs = one},
                R"("uploadedUrls":["https://cdn/3"])");
}

TEST_F(RouterOrderTest, StopsFinalizingADraftAtTheFirstFailure) {
  auto failure = [&](Tokens images, std::vector<CharacterToken> characters = {}) {
    return generate(GenerateVideoRequestBuilder{.model = CommonVideoModel::Seedance2p0,
                                                .provider = VezeroWeb,
                                                .reference_images = images,
                                                .reference_character_tokens = characters})
        .error();
  };
  // The first token is known and the second isn't, and the check below shows that not even the
  // first was uploaded.
  EXPECT_EQ(failure({MediaFileToken("a"), MediaFileToken("x")}).display(),
            "Client error: Media file token 'x' was not found in the provided URL map");
  EXPECT_EQ(failure({MediaFileToken("gone")}).display(),
            fmt::format("Download error: Download failed for {}/gone with status 404", cdn.url()));
  EXPECT_THAT(failure({}, {CharacterToken("c")}).display(), HasSubstr("Character token 'c' was not found"));
  // Unknown tokens, failed downloads and unknown characters all stop the draft before the provider
  // gets a request.
  EXPECT_TRUE(provider.requests().empty());

  // No answers were queued for the provider, so asking for an upload address fails with status
  // 404, and the typed error keeps that status.
  auto error = failure({MediaFileToken("a")});
  EXPECT_THAT(error.display(), testing::StartsWith("Provider error: VezeroWeb provider error: "));
  EXPECT_EQ(error.provider_error<VezeroWebError>()->status, 404);
}

TEST_F(RouterOrderTest, FinalizesADraftForSunoOnlyOnce) {
  play_vezero();
  // Runs both kinds of draft with a source that can be downloaded and one that can't.
  for (auto [model, name] : {std::pair(CommonAudioModel::SunoRemix, "Remix"), {CommonAudioModel::SunoSample, "Sample"}})
    for (std::string source : {"c", "gone"}) {
      auto draft = build2(GenerateAudioRequestBuilder{.model = model,
                                                      .provider = VezeroWeb,
                                                      .prompt = "p",
                                                      .audio_references = Tokens{MediaFileToken(source)}})
                       .value();
      // Finalizing with an empty client fails before the draft gives up its source, so the next
      // attempt can still succeed.
      EXPECT_EQ(draft.finalize({}, context).error().kind, Kind::Client) << "an attempt without a client must not count";
      EXPECT_EQ(draft.finalize(client, context).has_value(), source == "c");
      // An attempt with a client uses up the source whether or not the download works, so the
      // second one fails for "gone" too.
      auto again = draft.finalize(client, context);
      ASSERT_FALSE(again);
      EXPECT_EQ(again.error().display(),
                fmt::format("Invalid input: Suno {} draft has no audio source (already finalized?)", name));
      EXPECT_EQ(draft.send_request(client).has_value(), source == "c");
    }
  // Two models with two sources make four downloads, so neither the attempt without a client nor
  // the repeated one fetched anything.
  EXPECT_EQ(cdn.requests().size(), 4);
}

TEST_F(RouterOrderTest, GeneratesWorldsFromMediaAssets) {
  // The same answer serves each asset, so all of them have the id "id" and the same upload
  // address.
  provider.answer("POST", "/marble/v1/media-assets:prepare_upload",
                  {.body = fmt::format(R"({{"media_asset":{{"media_asset_id":"id","file_name":"f","kind":"k"}},)"
                                       R"("upload_info":{{"upload_url":"{}/asset","upload_method":"PUT"}}}})",
                                       provider.url())});
  provider.answer("PUT", "/asset", {.status = 200});
  provider.answer("POST", "/marble/v1/worlds:generate", {.body = R"({"operation_id":"op","done":false})"});
  GenerateSplatRequestBuilder world{.model = CommonSplatModel::Marble1p1,
                                    .provider = WorldLabs,
                                    .reference_images = Tokens{MediaFileToken("a"), MediaFileToken("c")}};

  EXPECT_EQ(generate(world).value().id, "op");
  EXPECT_THAT(bodies("POST"),
              ElementsAre(HasSubstr("upload.png"), HasSubstr("upload.mp3"), HasSubstr(R"("type":"multi-image")")));
  EXPECT_THAT(bodies("PUT"), ElementsAre("bytes of /a.PNG", "bytes of /c.mp3"));
  // The fourth request uploads /c.mp3, the second image, just before the world is generated. It is
  // sent as image/png despite its extension.
  EXPECT_EQ(provider.requests()[3].headers.get("Content-Type"), "image/png");

  // With a video, only three requests follow the first five: prepare, upload and generate. The
  // reference images are therefore not uploaded again.
  world.reference_video = MediaFileToken("b");
  ASSERT_TRUE(generate(world));
  auto requests = provider.requests();
  ASSERT_EQ(requests.size(), 8);
  // The URL of the video has no extension, so its name and content type fall back to MP4.
  EXPECT_THAT(requests[5].body, HasSubstr("upload.mp4"));
  EXPECT_EQ(requests[6].headers.get("Content-Type"), "video/mp4");
  EXPECT_THAT(requests[7].body, HasSubstr(R"("video_prompt":{"source":"media_asset","media_asset_id":"id"})"));
}

TEST_F(RouterOrderTest, SendsToGrok) {
  provider.answer("POST", "/v1/videos/generations", {.body = R"({"request_id":"r"})"});
  // The second answer is for the second call, which fails.
  provider.answer("POST", "/v1/videos/generations", {.status = 402, .body = "{}"});
  GenerateVideoRequestBuilder video{
      .model = CommonVideoModel::GrokImagineVideo, .provider = GrokApi, .reference_images = Urls{"a", "b"}};
  // There is no estimate in credits for this model, and the request can be built all the same.
  EXPECT_EQ(build2(video)->estimate_cost().cost_in_credits, std::nullopt);
  EXPECT_EQ(generate(video).value().id, "r");
  // Grok gets the URLs of the images as they are, without a copy.
  EXPECT_THAT(bodies("POST"), ElementsAre(HasSubstr(R"("reference_images":[{"url":"a"},{"url":"b"}])")));
  // Status 402 stays a plain provider error here, unlike a billing error from fal.
  EXPECT_THAT(generate(video).error().display(), testing::StartsWith("Provider error: Grok provider error: "));
}

TEST_F(RouterOrderTest, SendsToAnotherDeploymentAsItsUser) {
  http::Response jobs{.body = R"({"success":true,"inference_job_token":"j1","all_job_tokens":["j1","j2"]})"};
  provider.answer("POST", "/v1/omni_gen/generate/video", jobs);
  provider.answer("POST", "/v1/omni_gen/generate/mesh", jobs);
  provider.answer("POST", "/v1/omni_gen/generate/image", {.body = R"({"success":true,"inference_job_token":"j"})"});
  // The answer lists two jobs, but the video reports only the first, while the mesh below reports
  // both.
  EXPECT_EQ(generate(GenerateVideoRequestBuilder{.model = CommonVideoModel::Veo3}).value().all_ids, Urls{"j1"});
  EXPECT_EQ(generate(GenerateMeshRequestBuilder{}).value().all_ids, (Urls{"j1", "j2"}));
  // Without credentials the request is still sent, only without a Cookie header, as checked below.
  client.zentile->credentials = {};
  EXPECT_EQ(generate(GenerateImageRequestBuilder{}).value().id, "j");
  // This model is refused before anything is sent, so the count of requests stays at three.
  EXPECT_THAT(generate(GenerateVideoRequestBuilder{.model = CommonVideoModel::GrokImagineVideo1p5}).error().display(),
              HasSubstr("text-to-video isn't supported"));
  auto requests = provider.requests();
  ASSERT_EQ(requests.size(), 3);
  EXPECT_EQ(requests[0].headers.get("Cookie"), "visitor=v; session=s");
  EXPECT_EQ(requests[2].headers.get("Cookie"), std::nullopt);

  std::pair<http::Response, std::string_view> failures[] = {
      {{.status = 402, .body = "pay"}, R"(PaymentRequired("pay"))"},
      {{.status = 500, .headers = {{"x-backend-hostname", "h"}}, .body = "oh"},
       R"(InternalServerError { body: "oh", backend_hostname: Some("h") })"},
      {{.status = 503, .body = "later"}, R"(Other("Bad status code: 503 Service Unavailable; message: \"later\""))"},
      {{.status = 204}, "DeserializationError("},
  };
  // All answers are queued first and used up in the same order by the second loop, so each text
  // belongs to its answer.
  for (const auto& [answer, text] : failures) provider.answer("POST", "/v1/omni_gen/generate/audio", answer);
  for (const auto& [answer, text] : failures)
    EXPECT_THAT(generate(GenerateAudioRequestBuilder{}).error().display(),
                testing::StartsWith(fmt::format("Provider error: Lumora provider error: Lumora API error: {}", text)));
}

}  // namespace
