#pragma once
// How much a request may hold, by the key of each text and list. Rows keep what is sent, lists show many of them at
// once, and each item may cost a look-up, a download and a call of a provider.
#include "lib/reflect/type.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// In bytes as JSON writes them, where a control character has six.
uint64_t longest_text(std::string_view route, std::string_view key);

Result<void, CommonWebError> check_limits(std::string_view route, const reflect::Type& record, const void* value);
