#pragma once
// The middleware of this server. serve.cpp lists the order, and adds the middleware of lib/.
#include "service/web/lumora_web/state/server_state.h"

// Assigns an id to each request, which its log lines and alerts contain. Also attributes the request to the client's
// address.
http::Middleware trace_id();

// Responds with 429 if the client's address has too many requests in progress, or too much of their data in memory or
// on disk. However many addresses there are, each of them leaves most of the free connections to the next.
http::Middleware limit_addresses(size_t most_connections = http::ServerSettings().most_connections);

// Removes a query that contains a "secret" from the request's target, which appears in logs. Handlers still get the
// query.
http::Middleware hide_secret_query();

// While the switch is on, responds with 429 to all requests except health checks and those with the bypass header.
http::Middleware pushback_filter(const StaticFeatureFlags& flags);

// Responds with 429 if a request failed because its caller exceeded the limit of lib/runtime/anonymous_callers.h, which
// startup/setup_dependencies sets. Requests with the bypass header are exempt from that limit.
http::Middleware anonymous_caller_limit(const ServerState& state);

// Logs why a request failed with a server error and, if paging is on, sends an alert.
http::Middleware error_alerting(const ServerState& state);

// Adds the headers that all endpoints have in common, including the name of the server and the request's id. Requests
// that are rejected before this layer, for example because of a ban, get a response without them.
http::Middleware default_headers(const ServerState& state);

// Records one sample per request, under the pattern of its route.
http::Middleware request_metrics(MetricsCollector metrics);
