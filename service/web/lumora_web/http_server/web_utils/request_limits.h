#pragma once
// Limits the sizes of texts and lists in requests, depending on their keys. Texts are limited because they are stored,
// and a response may contain many of them. Lists are limited because each item may cause a database query, a download
// and a request to a provider.
#include "lib/reflect/type.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Returns the maximum length of a text. It is measured in bytes of JSON, where a control character takes six.
uint64_t longest_text(std::string_view route, std::string_view key);

Result<void, CommonWebError> check_limits(std::string_view route, const reflect::Type& record, const void* value);
