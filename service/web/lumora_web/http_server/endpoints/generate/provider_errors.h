#pragma once
// Convert a provider's error to the one that callers see. It describes only what callers can fix.
#include "api_clients/vezero_web_client/vezero_web_error.h"
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"
#include "api_clients/zentile/zentile_router/router_error.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

CommonWebError map_vezero_web_error_to_web_error(const VezeroWebError& error);
CommonWebError classify_worldlabs_error(const WorldLabsError& error);
CommonWebError map_router_error_to_web_error(const ZentileRouterError& error);
// Converts an error of build2() or check(), which both run before the user is charged. If the order is at fault, the
// caller sees the router's message. Otherwise, for example if no provider has the model, this is a server error.
CommonWebError map_refused_order_to_web_error(const ZentileRouterError& error);
