#pragma once
#include "lib/text/utf8.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

inline Result<void, CommonWebError> check_description_length(const std::optional<std::string>& description) {
  constexpr size_t longest = 500;
  if (!description || count_characters(*description) <= longest) return {};
  return fail(CommonWebError::bad_input(fmt::format("Description exceeds maximum length of {} characters.", longest)));
}
