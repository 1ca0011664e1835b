#pragma once
#include "api_clients/api_failure.h"

inline constexpr std::string_view vezero_client_name = "VezeroWeb";
using VezeroWebError = ApiFailureOf<vezero_client_name>;

// What the partner means by an answer to a task that is no success.
VezeroWebError categorize_vezero_web_error(int status, const std::string& body);
// Kind { raw_body: "..." }
VezeroWebError refused_by_vezero(ApiFailure::Kind kind, int status, const std::string& body);
// An InvalidRequestField, whose message is the reason.
std::unexpected<VezeroWebError> invalid_field(std::string_view field, std::string_view raw_value, std::string reason);
