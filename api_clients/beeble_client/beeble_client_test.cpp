#include "api_clients/beeble_client/beeble_client.h"

#include <gmock/gmock.h>

#include "tests/testing/stand_in.h"

TEST(Beeble, ClassifiesErrorResponses) {
  std::tuple<int, std::string, std::string> cases[] = {
      {402, "", "BeebleSpecificApiError: InsufficientCredits"},
      {400, R"({"error":{"code":"VIDEO_TOO_MANY_FRAMES","message":"1500 frames; 99999999999999999999 or 900"}})",
       "VideoHasTooManyFrames { max_frames: 900, detected_frames: 1500, "},
      {400, "VIDEO_TOO_MANY_FRAMES", R"({ max_frames: 0, detected_frames: 0, message: "Video has too many frames" })"},
      {400, "VIDEO_TOO_MANY_FRAMES INVALID_CALLBACK_URL", R"(HTTPS URL", webhook_url: "http://us/hook" })"},
      {500, "oops", R"(UncategorizedBadResponseWithStatusAndBody { status_code: 500, body: "oops" })"},
      {200, R"({"id":"j"})", "BeebleGenericApiError: ResponseParseError("},
  };
  // All answers are registered for the same path before the first request, so the second loop must
  // go through the cases in the same order.
  StandIn service;
  for (const auto& [status, body, says] : cases)
    service.answer("POST", "/v1/switchx/generations", {.status = status, .body = body});
  for (const auto& [status, body, says] : cases) {
    auto started = start_generation({service.url(), "key"}, {.callback_url = "http://us/hook?secret=s"});
    // An unexpected success yields an empty text, which contains none of the expected ones, so the
    // case fails.
    EXPECT_THAT(started ? "" : started.error().display(), testing::HasSubstr(says));
  }
}

TEST(Beeble, AcceptsOnlyASecretThatCanBeRemovedFromLogs) {
  // This secret has exactly 16 characters, the shortest length allowed.
  EXPECT_EQ(beeble_webhook_secret("http://us/hook?a=b&secret=0123456789-abc_Z&c"), "0123456789-abc_Z");
  // In turn: no query, 15 characters, a slash within the secret, and a parameter of another name.
  for (auto address :
       {"http://us/hook", "?secret=0123456789abcde", "?secret=0123456789abcdef/g", "?a=0123456789abcdef"})
    EXPECT_EQ(beeble_webhook_secret(address), "") << address;
}

TEST(Beeble, AcceptsAnyStatusInAWebhookButRequiresOne) {
  // "processing" is not among the words of BeebleWebhookStatus.
  EXPECT_EQ(parse_beeble_webhook(R"({"id":"j","status":"processing"})").value().status, BeebleWebhookStatus::Unknown);
  EXPECT_FALSE(parse_beeble_webhook(R"({"id":"j"})"));
}
