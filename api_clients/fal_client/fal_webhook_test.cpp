/*
 * Checks both stages of reading a webhook: the strict outer parse, and the lenient reading of
 * results and errors. Most cases go through contents_of, which adds the required ids to a fragment
 * of JSON and runs the two stages in order. The fixtures mix valid values with wrongly typed ones
 * to show that only the wrong ones are lost.
 */
#include "api_clients/fal_client/fal_webhook.h"

#include <gtest/gtest.h>

// The fragment must contain the status and is inserted as it stands. The doubled braces are how
// fmt writes literal ones.
static WebhookContents contents_of(std::string_view rest) {
  auto payload = parse_raw_webhook_payload(fmt::format(R"({{"request_id":"r","gateway_request_id":"g",{}}})", rest));
  EXPECT_TRUE(payload) << payload.error().display();
  return hydrate_webhook_contents(*payload);
}

TEST(FalWebhook, RequiresIdsAndAValidStatus) {
  EXPECT_FALSE(parse_raw_webhook_payload(R"({"request_id":"r","status":"OK"})"));
  // Fails only because of the lower-case status, which is neither a current nor an older spelling.
  EXPECT_FALSE(parse_raw_webhook_payload(R"({"request_id":"r","gateway_request_id":"g","status":"ok"})"));
  // Reads the older spelling "Error", and shows that a null payload and an unknown member do no
  // harm.
  auto payload = parse_raw_webhook_payload(
      R"({"request_id":"r","gateway_request_id":"g","status":"Error","error":"x","payload":null,"more":[1]})");
  ASSERT_TRUE(payload) << payload.error().display();
  EXPECT_EQ(payload->status, RawWebhookStatus::Error);
  EXPECT_EQ(payload->error, "x");
}

TEST(FalWebhook, FindsTheResults) {
  // The wrongly typed values are a null size, a size of 1.5 and a video given as text. The seed is
  // the largest 64-bit unsigned number, under a key that isn't read.
  auto contents = contents_of(R"("status":"OK","payload":{
      "images":[{"url":"http://1","width":10},{"url":"http://2","content_type":"image/png","file_size":7}],
      "audio":{"url":"http://3","duration":2.5,"file_size":null},
      "model_urls":{"glb":{"url":"http://4","file_size":1.5},"obj":{}},
      "video":"http://5","seed":18446744073709551615})");
  const auto& results = *std::get<WebhookSuccessData>(contents).contents;
  EXPECT_EQ(results.images->at(0).url, "http://1");
  EXPECT_EQ(results.images->at(1).content_type, "image/png");
  EXPECT_EQ(results.images->at(1).file_size, 7);
  EXPECT_EQ(results.audio->duration, 2.5);
  EXPECT_EQ(results.model_urls->glb->url, "http://4");
  EXPECT_EQ(results.model_urls->glb->file_size, std::nullopt);
  EXPECT_EQ(results.model_urls->pbr_model, std::nullopt);
  EXPECT_EQ(results.video, std::nullopt);

  // Three ways to succeed without a known result: no payload, only an unknown key, and a payload
  // that isn't an object. In the second, payload_error is ignored because a payload exists.
  for (auto nothing : {R"("status":"OK")", R"("status":"OK","payload":{"seed":1},"payload_error":"x")",
                       R"("status":"OK","payload":[1])"})
    EXPECT_FALSE(std::get<WebhookSuccessData>(contents_of(nothing)).contents) << nothing;
  EXPECT_EQ(std::get<PayloadError>(contents_of(R"("status":"OK","payload_error":"too large")")).message, "too large");
}

TEST(FalWebhook, ReadsWhyAJobFailed) {
  struct Case {
    std::string_view payload;
    std::optional<std::string> message;
    std::string_view error_type;
  };
  // The first case shows that only the first detail counts, the second that a message of the wrong
  // type doesn't hide the error type. The rest have no usable detail and give an empty error.
  const Case cases[] = {
      {R"({"detail":[{"msg":"no","type":"content_policy_violation"},{"msg":"b"}]})", "no",
       "Some(ContentPolicyViolation)"},
      {R"({"detail":[{"msg":1,"type":"new \"one\""}]})", std::nullopt, R"(Some(Unknown("new \"one\"")))"},
      {R"({"detail":[]})", std::nullopt, "None"},
      {R"({"detail":"no"})", std::nullopt, "None"},
      {"null", std::nullopt, "None"},
  };
  for (const auto& [payload, message, error_type] : cases) {
    // std::get throws if the outcome is another alternative, so this also checks that the status
    // alone leads to ErrorData.
    auto error = std::get<ErrorData>(contents_of(fmt::format(R"("status":"ERROR","payload":{})", payload)));
    EXPECT_EQ(error.message, message) << payload;
    EXPECT_EQ(error.error_type_debug(), error_type) << payload;
  }
}
