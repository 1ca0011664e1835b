#pragma once
#include "api_clients/provider_settings.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Copies one of our files to the partner site and returns the copy's URL. Only needed by endpoints that order there
// without the generation router, which makes its own copies.
Result<std::string, CommonWebError> copy_to_vezero(const VezeroWebClient& client, const std::string& url,
                                                   std::string_view site_in_log);
