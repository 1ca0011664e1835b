#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"

#include <gmock/gmock.h>

#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

TEST(WorldLabsClient, MakesAWorldOfUploadedImages) {
  StandIn service;
  ProviderSettings settings{service.url(), "key"};
  service.answer("POST", "/marble/v1/media-assets:prepare_upload",
                 {.body = R"({"media_asset":{"media_asset_id":"a1","file_name":"f","kind":"image"},"upload_info":{
                 "upload_method":"PUT","required_headers":{"x-range":"9"},"upload_url":")" +
                          service.url() + R"(/a1"}})"});
  // Two answers for one path, used in turn: the first upload succeeds, and the one at the end of
  // the test gets the 403.
  service.answer("PUT", "/a1", {.status = 200});
  service.answer("PUT", "/a1", {.status = 403});
  service.answer("POST", "/marble/v1/worlds:generate", {.body = R"({"operation_id":"op"})"});
  auto file = must(TemporaryFile::create("pixels"));

  auto [asset, upload] = must(prepare_upload(settings, "a.b.JPG", "image", no_time_limit));
  EXPECT_TRUE(upload_to_signed_url(upload, file.path(), "image/jpeg", no_time_limit));
  WorldPrompt prompt{.type = WorldPromptType::MultiImage, .reconstruct_images = true};
  prompt.multi_image_prompt = {{ContentReference::of_media_asset(asset.media_asset_id), 90.0}};
  // `public_` is set to false on purpose: a false value must still be sent, while unset fields
  // such as the seed must be missing from the JSON.
  EXPECT_EQ(must(generate_world(settings, {.world_prompt = prompt,
                                           .model = WorldLabsModel::Marble1p1Plus,
                                           .permission = WorldPermission{.public_ = false}}))
                .operation_id,
            "op");

  // The indexes follow the order of the calls: prepare, upload, generate.
  auto sent = service.requests();
  EXPECT_EQ(sent[0].body, R"({"file_name":"a.b.JPG","kind":"image","extension":"jpg"})");
  EXPECT_EQ(sent[1].body, "pixels");
  EXPECT_EQ(sent[1].headers.get("x-range"), "9");
  // The signed URL must get the required headers but not the API key.
  EXPECT_FALSE(sent[1].headers.get("WLT-Api-Key"));
  EXPECT_EQ(sent[2].body, one_line(R"({"world_prompt":{"type":"multi-image","multi_image_prompt":[{"content":
      {"source":"media_asset","media_asset_id":"a1"},"azimuth":90.0}],"reconstruct_images":true},
      "model":"marble-1.1-plus","permission":{"public":false}})"));
  // A 403 from the upload must be reported as a failed upload, not as a content rejection.
  EXPECT_EQ(upload_to_signed_url(upload, file.path(), "image/jpeg", no_time_limit).error().debug(),
            R"(ApiGeneric(GoogleUploadFailed { status_code: 403, body: "" }))");
}

TEST(WorldLabsClient, PricesByModelAndInput) {
  // 3000 credits * 8 / 100 = 240 cents; the draft's video price below is 250 * 8 / 100 = 20.
  EXPECT_EQ(calculate_cost(WorldLabsModel::Marble1p1Plus, WorldLabsInputKind::PanoramaImage).usd_cents, 240);
  EXPECT_EQ(calculate_cost(WorldLabsModel::Marble1p0Draft, WorldLabsInputKind::Video).usd_cents, 20);
}
