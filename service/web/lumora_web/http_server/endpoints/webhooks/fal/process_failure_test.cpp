#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_failure.h"

#include <gtest/gtest.h>

TEST(FalFailure, IsMappedToACategoryThatClientsKnow) {
  using enum WebhookErrorType;
  struct {
    std::optional<WebhookErrorType> type;
    std::optional<std::string> message;
    std::string_view expected;
  } cases[] = {
      {{}, "no foreground subject", "generation_failed"},
      {FileTooLarge, {}, "filesize_too_large"},
      {ContentPolicyViolation, {}, "rule_bans_user_content"},
      {ImageTooSmall, {}, "image_dimensions_too_small"},
      {ImageTooLarge, {}, "image_dimensions_too_large"},
      {FaceDetectionError, {}, "face_not_detected"},
      {InputValueError, "There is No Foreground Subject.", "no_foreground_subject_detected"},
      {ValueError, "It ONLY SUPPORTS the Format PNG", "format_not_supported"},
      {ValueError, "only supports PNG", "generation_failed"},
      {InputValueError, {}, "generation_failed"},
      {Unknown, "no foreground subject", "generation_failed"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(to_str(guess_failure_category(c.type, c.message)), c.expected) << c.message.value_or("");
}
