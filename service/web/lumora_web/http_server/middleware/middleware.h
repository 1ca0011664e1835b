#pragma once
// What this server puts around its endpoints, beside the filters of lib/. serve.cpp tells the order.
#include "service/web/lumora_web/state/server_state.h"

// Every request gets an id of its own, which its log lines and alerts carry.
http::Middleware trace_id();

// An address with too many requests under way, or too much of them in memory or on the disk, gets 429 before more is
// begun or read. However many addresses there are, each leaves most of the connections that it finds free.
http::Middleware limit_addresses(size_t most_connections = http::ServerSettings().most_connections);

// A query with a "secret" is taken out of the request's target, which is what logs show. Handlers still get it.
http::Middleware hide_secret_query();

// While the switch is on, all but health checks and callers with the bypass header get 429.
http::Middleware pushback_filter(const StaticFeatureFlags& flags);

// Answers 429 if a request failed because its caller exceeded the limit of lib/runtime/anonymous_callers.h, which
// startup/setup_dependencies sets. Requests with the bypass header are exempt from that limit.
http::Middleware anonymous_caller_limit(const ServerState& state);

// Logs why a request ended with a server error and pages people where that is switched on.
http::Middleware error_alerting(const ServerState& state);

// Tells the client which server answered, and the id of its request.
http::Middleware default_headers(const ServerState& state);

// One sample a request, by the pattern of its route.
http::Middleware request_metrics(MetricsCollector metrics);
