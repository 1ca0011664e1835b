#include "api_clients/fal_client/fal_client.h"

#include <gtest/gtest.h>

#include "api_clients/fal_client/fal_models.h"
#include "tests/testing/stand_in.h"

static constexpr std::string_view path = "/fal-ai/veo3.1";

// The model's other keys aren't set and have no defaults to send, so the body holds just the
// prompt.
static FalInput video_of(std::string_view prompt) {
  return FalInput(fal_models::veo_3p1_text_to_video).set("prompt", prompt);
}

TEST(FalClient, RequestsDeliveryToTheWebhook) {
  StandIn fal;
  fal.answer("POST", std::string(path), {.body = R"({"request_id":"r","gateway_request_id":null,"queue_position":3})"});
  fal.answer("POST", std::string(path), {.body = R"({"request_id":""})"});
  // The webhook has no slash before its query. Parsing adds it, which is why %2F precedes %3F in
  // the expected query.
  ProviderSettings settings{fal.url(), "id:secret", "https://api.example.com?a=1&b=2"};
  auto accepted = submit_to_fal(settings, video_of("a \"dog\""));
  ASSERT_TRUE(accepted) << accepted.error().display();
  EXPECT_EQ(accepted->request_id, "r");
  EXPECT_EQ(accepted->gateway_request_id, std::nullopt);

  // Uses the second answer, whose id is empty: the job was accepted, but there is no id to report.
  EXPECT_EQ(submit_to_fal(settings, video_of("x")).value().request_id, std::nullopt);

  auto request = fal.requests().at(0);
  EXPECT_EQ(request.query, "fal_webhook=https%3A%2F%2Fapi.example.com%2F%3Fa%3D1%26b%3D2");
  EXPECT_EQ(request.headers.get("Authorization"), "Key id:secret");
  EXPECT_EQ(request.headers.get("Content-Type"), "application/json");
  EXPECT_EQ(request.body, R"({"prompt":"a \"dog\""})");
}

TEST(FalClient, OnlyQueuesAJobWithoutAWebhook) {
  StandIn fal;
  fal.answer(
      "POST", std::string(path),
      {.body = R"({"request_id":"r","response_url":"http://r","status_url":"http://s","cancel_url":"http://c"})"});
  // Without a webhook all four fields are required, so an id alone isn't enough.
  fal.answer("POST", std::string(path), {.body = R"({"request_id":"r"})"});
  ProviderSettings settings{fal.url(), "key"};
  auto queued = submit_to_fal(settings, video_of("x"));
  ASSERT_TRUE(queued) << queued.error().display();
  EXPECT_EQ(queued->status_url, "http://s");
  EXPECT_EQ(queued->response_url, "http://r");
  EXPECT_EQ(fal.requests().at(0).query, "");
  EXPECT_EQ(submit_to_fal(settings, video_of("x")).error().kind, FalErrorKind::SerializeError);
}

TEST(FalClient, ClassifiesErrorResponses) {
  struct Case {
    int status;
    std::string_view body;
    FalErrorKind kind;
    std::string_view display, debug;
  };
  // The second case matches both the billing and the key words, and billing wins. The 202 case
  // shows that only 200 counts as success, and "Balance" that capitals matter.
  const Case cases[] = {
      {403, "User is locked. Reason: Exhausted balance.", FalErrorKind::FalBillingError,
       "FalErrorPlus::FalBillingError: User is locked. Reason: Exhausted balance.",
       R"(FalBillingError("User is locked. Reason: Exhausted balance."))"},
      {402, "No user found for Key ID and Secret; see billing", FalErrorKind::FalBillingError,
       "FalErrorPlus::FalBillingError: No user found for Key ID and Secret; see billing",
       R"(FalBillingError("No user found for Key ID and Secret; see billing"))"},
      {401, "No user found for Key ID and Secret", FalErrorKind::FalApiKeyError,
       "FalErrorPlus::FalApiKeyError: No user found for Key ID and Secret",
       R"(FalApiKeyError("No user found for Key ID and Secret"))"},
      {202, R"({"request_id":"r"})", FalErrorKind::Other, R"(FalErrorPlus::FalError: Other("{\"request_id\":\"r\"}"))",
       R"(FalError(Other("{\"request_id\":\"r\"}")))"},
      {302, "Balance", FalErrorKind::Other, R"(FalErrorPlus::FalError: Other("Balance"))",
       R"(FalError(Other("Balance")))"},
      {500, "", FalErrorKind::Other, R"(FalErrorPlus::FalError: Other(""))", R"(FalError(Other("")))"},
  };
  StandIn fal;
  ProviderSettings settings{fal.url(), "key", "https://api.example.com/"};
  for (const auto& response : cases)
    fal.answer("POST", std::string(path), {.status = response.status, .body = std::string(response.body)});
  for (const auto& [status, body, kind, display, debug] : cases) {
    auto error = submit_to_fal(settings, video_of("x")).error();
    EXPECT_EQ(error.kind, kind) << body;
    EXPECT_EQ(error.display(), display);
    EXPECT_EQ(error.debug(), debug);
  }
}

TEST(FalClient, HidesOurKeysInErrors) {
  StandIn fal;
  // Returns the request body as the error text, so the key comes back in the answer.
  fal.answer("POST", "/fal-ai/gpt-image-1/text-to-image/byok",
             [](const ReceivedRequest& request) { return http::Response{.status = 422, .body = request.body}; });
  auto input = FalInput(fal_models::gpt_image_1_byok_text_to_image)
                   .set("image_size", "auto")
                   .set("quality", "low")
                   .set("openai_api_key", "sk-1");
  auto message = submit_to_fal({fal.url(), "key", "https://api.example.com/"}, input).error().message;
  // The prompt and num_images weren't set and come from the model's defaults.
  EXPECT_EQ(message, R"({"prompt":"","image_size":"auto","num_images":1,"quality":"low","openai_api_key":"..."})");
  // The key must still reach fal: only the error and debug texts hide it.
  EXPECT_TRUE(fal.requests().at(0).body.contains("sk-1"));
  EXPECT_TRUE(input.debug().ends_with(message));
}

TEST(FalClient, FailsIfARequestOrItsResponseIsUnusable) {
  StandIn fal;
  fal.answer("POST", std::string(path), {.body = "<html>"});
  // The webhook comes first here, while ProviderSettings starts with the queue's address.
  auto error_with = [&](std::string webhook_url, std::string queue_url, const FalInput& input) {
    return submit_to_fal({queue_url, "key", webhook_url}, input).error();
  };
  const std::string webhook = "https://api.example.com/";
  EXPECT_EQ(error_with(webhook, fal.url(), video_of("x")).kind, FalErrorKind::RequestError);
  EXPECT_EQ(error_with(webhook, "http://127.0.0.1:1", video_of("x")).kind, FalErrorKind::RequestError);

  // From here on each call must fail before it sends anything, so the count of requests may not
  // change.
  size_t sent = fal.requests().size();
  EXPECT_EQ(error_with("/v1/webhooks/fal", fal.url(), video_of("x")).kind, FalErrorKind::RequestError);
  // The address becomes queue/fal-ai/veo3.1, which has no scheme and so isn't an absolute URL.
  EXPECT_TRUE(error_with(webhook, "queue", video_of("x")).message.starts_with("invalid fal queue url: "));
  // set() itself doesn't report the bad value; the input keeps the fault until body() is called.
  EXPECT_EQ(error_with(webhook, fal.url(), video_of("x").set("duration", "9s")).message,
            R"(fal-ai/veo3.1 doesn't take "9s" as duration)");
  EXPECT_EQ(error_with(webhook, fal.url(), FalInput(fal_models::veo_3p1_image_to_video)).message,
            "fal-ai/veo3.1/image-to-video needs image_url");
  EXPECT_EQ(fal.requests().size(), sent);
}
