#pragma once
// What callers are told of a provider's failure: what they can mend, and nothing else.
#include "api_clients/vezero_web_client/vezero_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

CommonWebError map_vezero_web_error_to_web_error(const VezeroWebError& error);
