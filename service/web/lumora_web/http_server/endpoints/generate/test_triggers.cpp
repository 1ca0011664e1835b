/*
 * Recognises trigger words in a prompt: for the payment error the word must be the whole prompt,
 * for a simulated failure it may stand anywhere.
 */
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"

#include "lib/text/text.h"

Result<void, CommonWebError> payments_error_test(std::string_view prompt) {
  if (to_ascii_lower(trim(prompt)) != "siwfife_dglsoln_iglijtp") return {};
  return fail(CommonWebError(CommonWebError::PaymentRequired));
}

std::optional<SyntheticFailure> test_synthetic_failure_reason(std::string_view prompt) {
  auto lower = to_ascii_lower(prompt);
  if (!lower.contains("simulate_zentile_failure") && !lower.contains("test_zentile_failure")) return std::nullopt;
  SyntheticFailure failure{
      .reason =
          "This was a simulated failure. This message comes from the backend and database to simulate a dynamic "
          "failure message. This message could in theory be anything."};
  // Trimming first guarantees that a word starts at position 0, so each pass removes something and
  // the loop ends. Words are looked up in their original case.
  while (!failure.category && !(prompt = trim(prompt)).empty()) {
    auto end = find_space(prompt);
    failure.category = find_str<FrontendFailureCategory>(prompt.substr(0, end));
    prompt.remove_prefix(end);
  }
  return failure;
}
