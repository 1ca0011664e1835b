#pragma once
// Limits the texts and lists in requests, each by its key. Texts are stored, and lists return many of them at once.
// Each item of a list may cause a database query, a download and a request to a provider.
#include "lib/reflect/type.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Returns the longest text that is accepted, in bytes as JSON, where a control character takes six.
uint64_t longest_text(std::string_view route, std::string_view key);

Result<void, CommonWebError> check_limits(std::string_view route, const reflect::Type& record, const void* value);
