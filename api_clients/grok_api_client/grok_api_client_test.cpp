#include "api_clients/grok_api_client/grok_api_client.h"

#include <gmock/gmock.h>

#include "tests/testing/stand_in.h"
#include "tests/testing/test_database.h"

using namespace grok;

TEST(Grok, OrdersAVideo) {
  StandIn service;
  service.answer("POST", "/v1/videos/generations", {.body = R"({"request_id":"r1"})"});
  VideoGenerationRequest request{
      .prompt = "p", .image = VideoImageRef{.url = "u"}, .aspect_ratio = VideoAspectRatio::Square, .duration = 6};
  EXPECT_EQ(must(video_generation({service.url(), "key"}, request)), "r1");

  // The request still has its first frame, so now it has both kinds of images. That only one
  // request arrived shows that this one was refused before sending.
  request.reference_images = {{.file_id = "f"}};
  EXPECT_EQ(video_generation({service.url(), "key"}, request).error().kind, GrokError::Kind::InvalidRequest);
  auto sent = service.requests();
  ASSERT_EQ(sent.size(), 1);
  EXPECT_EQ(sent[0].headers.get("Authorization"), "Bearer key");
  // Fields that aren't set, such as resolution, are left out instead of being sent as null.
  EXPECT_EQ(sent[0].body,
            R"({"prompt":"p","model":"grok-imagine-video","image":{"url":"u"},"aspect_ratio":"1:1","duration":6})");
}

TEST(Grok, PricesSecondsAndImages) {
  // 6 seconds at 70 and 3 images at 2 give 420 + 6.
  EXPECT_EQ(calculate_cost_in_mills({.reference_images = std::vector<VideoImageRef>(3), .duration = 6}), 426);
  // 8 seconds by default at 250 and one image at 10 give 2000 + 10. The image counts although its
  // fields are empty.
  EXPECT_EQ(calculate_cost_in_mills({.model = "grok-imagine-video-1.5-preview",
                                     .image = VideoImageRef{},
                                     .resolution = VideoResolution::TenEightyP}),
            2010);
  EXPECT_EQ(calculate_cost_in_mills({.model = "grok-imagine-video-1.5-other"}), 560);
}

TEST(Grok, ClassifiesErrorResponses) {
  EXPECT_FALSE(classify_grok_http_error(204, ""));
  // The same status appears with and without a sign of moderation, and the 404 shows that such a
  // sign changes nothing there.
  std::tuple<int, std::string, std::string> cases[] = {
      {400, R"({"error":{"message":"safety"}})",
       R"(GrokSpecificApiError: PromptModerated { reason: "safety", raw_http_body: Some()"},
      {400, "no", R"(BadRequest { reason: "no", raw_http_body: Some("no") })"},
      {403, "BLOCKED BY us", "PromptModerated"},
      {403, "no", "Forbidden"},
      {404, "safety", "NotFound"},
      {500, "", R"(GrokGenericApiError: UncategorizedBadResponseWithStatusAndBody { status_code: 500, body: "" })"},
  };
  for (const auto& [status, body, says] : cases)
    EXPECT_THAT(classify_grok_http_error(status, body).value().display(), testing::HasSubstr(says));
}
