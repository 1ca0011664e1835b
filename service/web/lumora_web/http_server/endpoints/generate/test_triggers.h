#pragma once
// Prompts with which testers provoke a failure on a live system. They cost nothing and don't reach any provider.
#include <string_view>

#include "schema/public/enums/jobs.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Fails with PaymentRequired if the prompt is the trigger word, in any letter case.
Result<void, CommonWebError> payments_error_test(std::string_view prompt);

struct SyntheticFailure {
  std::string reason;
  std::optional<FrontendFailureCategory> category;  // the first one that is a whole word of the prompt
};
// Returns a failure to simulate if the prompt asks for one.
std::optional<SyntheticFailure> test_synthetic_failure_reason(std::string_view prompt);
