#pragma once
#include "api_clients/api_failure.h"

inline constexpr std::string_view vezero_client_name = "VezeroWeb";
using VezeroWebError = ApiFailureOf<vezero_client_name>;

// Classifies an error response to a task.
VezeroWebError categorize_vezero_web_error(int status, const std::string& body);
// Returns an error that is shown as Kind { raw_body: "..." }.
VezeroWebError refused_by_vezero(ApiFailure::Kind kind, int status, const std::string& body);
// Returns an InvalidRequestField with the reason as its message.
std::unexpected<VezeroWebError> invalid_field(std::string_view field, std::string_view raw_value, std::string reason);
