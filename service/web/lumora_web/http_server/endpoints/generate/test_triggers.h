#pragma once
// Prompts with which testers provoke a failure on a live system. They cost nothing and reach no provider.
#include <string_view>

#include "schema/public/enums/jobs.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// The error of somebody who can't pay, when the prompt is the word for it in any letter case.
Result<void, CommonWebError> payments_error_test(std::string_view prompt);

struct SyntheticFailure {
  std::string reason;
  std::optional<FrontendFailureCategory> category;  // the first that stands in the prompt as a word of its own
};
// A job that fails, when the prompt asks for it.
std::optional<SyntheticFailure> test_synthetic_failure_reason(std::string_view prompt);
