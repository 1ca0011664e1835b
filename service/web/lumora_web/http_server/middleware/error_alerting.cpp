/*
 * Logs the errors behind 500 responses and, if paging is on, queues an alert about them. The error
 * attached to the response decides what the alert says: a CommonWebError is named after its cause,
 * and anything else is reported as untyped. The limit is asked once the kind and place of the
 * failure are known, but before the request's details are collected. The response is returned
 * unchanged in all cases.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/pager/alert_limit.h"
#include "lib/runtime/client.h"
#include "lib/time/format_utc.h"
#include "service/web/lumora_web/http_server/middleware/middleware.h"
#include "service/web/lumora_web/http_server/requests/requested_host.h"

static void add_request(NotificationDetails& alert, const ServerState& state, const http::Request& request) {
  auto header = [&](std::string_view name) { return get_request_header_optional(request, name); };
  alert.http_method = request.method;
  alert.http_path = request.path;
  alert.http_status_code = 500;
  if (auto host = requested_host(request); !host.empty() && is_readable_header_value(host)) alert.http_host = host;
  alert.http_origin = header("Origin");
  alert.http_referer = header("Referer");
  alert.http_user_agent = header("User-Agent");
  alert.zentile_version = header("x-zentile-version");
  alert.request_ip_address = get_request_ip(request);
  if (auto visitor = state.visitor_cookies.get_avt_token_from_request(request)) alert.avt_cookie_token = visitor->text;
  // Decoding can fail, or succeed without finding a session, hence the two checks. Either way the
  // alert is still sent, only without the tokens.
  if (auto session = state.session_cookies.decode_session_payload_from_request(request); session && *session) {
    alert.session_token = (*session)->session_token;
    alert.session_user_token = (*session)->user_token;
  }
}

namespace {

// A failed request and its alert.
struct Failure {
  std::string kind;
  std::string place;  // the route, because clients could invent any number of paths
  NotificationDetails alert;
};

Failure failure_with(const CommonWebError& error, std::string place) {
  // An error without a cause is represented by its display text, so the alert has an error to show
  // in any case. The name is taken from the cause, which gives titles like "DatabaseError on GET
  // /v1/things/{thing}", and falls back to "UncaughtServerError" if none can be found.
  Error cause = error.cause() ? *error.cause() : Error(error.display());
  auto name = try_error_name(error.cause() ? *error.cause_as_debug_text() : cause).value_or("UncaughtServerError");
  NotificationDetails alert{.title = fmt::format("{} on {}", name, place), .error = cause};
  if (!error.message().empty()) alert.extra_message = error.message();
  return {std::move(name), std::move(place), std::move(alert)};
}

// Describes a response that has no error, or one of an endpoint's own type.
Failure failure_without_type(const http::Request& request, std::string place) {
  NotificationDetails alert{.title = fmt::format("[Legacy] HTTP 500: {}", place)};
  alert.description =
      fmt::format("An untyped HTTP 500 response was returned (no typed error matched).\n\nEndpoint: {} {}\nTime: {}",
                  request.method, request.path, format_utc(alert.created_at));
  return {"HTTP 500", std::move(place), std::move(alert)};
}

}  // namespace

http::Middleware error_alerting(const ServerState& state) {
  // Both switches are needed. They are read once, when the middleware is created, so a later
  // change doesn't affect it.
  bool is_on = state.paging.is_paging_enabled && state.paging.is_paging_for_500s_enabled;
  return [&state, is_on, limit = std::make_shared<AlertLimit>()](http::Request& request, const http::Handler& next) {
    auto response = next(request);
    // Work is only skipped if the client has disconnected, and then the failure is expected.
    bool has_failed = response.status == 500 && runtime::check_no_work_was_skipped();
    if (!has_failed) return response;
    auto* error = std::any_cast<CommonWebError>(&response.error);
    if (error) log_error("{} {} failed: {}", request.method, request.path, error->debug());
    // A plain Error is logged too, but its alert is the untyped one, because `error` is null then.
    if (auto* cause = std::any_cast<Error>(&response.error))
      log_error("{} {} failed: {}", request.method, request.path, cause->message());
    if (!is_on) return response;
    auto place = fmt::format("{} {}", request.method, request.route.empty() ? "unmatched" : request.route);
    auto failure = error ? failure_with(*error, std::move(place)) : failure_without_type(request, std::move(place));
    if (!limit->allows(failure.kind, failure.place)) return response;
    add_request(failure.alert, state, request);
    state.pager.enqueue_page(std::move(failure.alert));
    return response;
  };
}
