/*
 * Records that a signed-in user is active in an app. Reports arrive as query parameters or as
 * JSON, and both ways end in log_app_active_user, which stores a row for the user and, if the
 * report names an app session, another for that session. The user's row is written first and stays
 * even if the session token is then refused.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/app_analytics/app_analytics.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::AppUsageCounts;

namespace {

struct LogAppActiveUserRequest {
  std::optional<AppSessionToken> maybe_app_session_token;
  std::optional<std::string> maybe_os_platform, maybe_os_version, maybe_app_name, maybe_app_version;
  std::optional<uint64_t> maybe_session_duration_seconds;
  // Flattened puts the counts beside the other fields of the report, so a client sends
  // total_generation_count at the top level and not in a nested object.
  reflect::Flattened<AppUsageCounts> counts;
};

struct LogAppActiveUserResponse {
  bool success = true;
  uint64_t wait_for_retry_millis = 60'000;
};

// Returns "NAME/VERSION", or just one of them if the client sent only that one. In all other cases, such as a blank
// version, returns the User-Agent.
std::optional<std::string> app_version_of(const http::Request& request, const LogAppActiveUserRequest& report) {
  auto name = trim_or_empty(report.maybe_app_name), version = trim_or_empty(report.maybe_app_version);
  if (name && version) return *name + "/" + *version;
  // This tests the raw field, because trimming makes a blank version look like a missing one. With
  // the name "Studio" and the version "  ", version is empty but the field is set, so the result
  // is the User-Agent and not "Studio".
  if (name && !report.maybe_app_version) return name;
  if (version && !report.maybe_app_name) return version;
  return get_request_user_agent(request);
}

Result<LogAppActiveUserResponse, CommonWebError> log_app_active_user(const Call& call,
                                                                     const LogAppActiveUserRequest& report) {
  auto user = TRY(call.server.session_checker.maybe_get_user_session(call.request));
  if (!user) return fail(CommonWebError::NotAuthorized);
  // Comes before the first write, so a report that is over the limit stores nothing.
  TRY(limit_storing(call, user));
  mysql_queries::UpsertAnalyticsAppActiveUser active_user{
      .app_namespace = PaymentsNamespace::Zentile,
      .user_token = user->user_token,
      .app_version = app_version_of(call.request, report),
      .os_platform = report.maybe_os_platform,
      .os_version = report.maybe_os_version,
      .session_duration_seconds = report.maybe_session_duration_seconds,
      .ip_address = get_request_ip(call.request),
  };
  TRY(active_user.upsert_with_connection(call.server.mysql));
  // Counts belong to the app session, so without a session token they are dropped and the report
  // still succeeds.
  if (!report.maybe_app_session_token) return {};

  const auto& session = *report.maybe_app_session_token;
  // The user's activity is already stored at this point, so a client that gets this error has
  // still been counted as active.
  if (!session.text.starts_with(AppSessionToken::prefix())) {
    log_warn("App session token has invalid prefix: {}", session);
    return fail(CommonWebError::bad_input("Invalid app session token format"));
  }
  // The session row takes its user, version and duration from active_user, so both rows describe
  // the same report. The extra parentheses keep the commas within the braces from splitting the
  // argument of the TRY macro.
  TRY((mysql_queries::UpsertAnalyticsAppSession{session, active_user, report.counts}.upsert_with_connection(
      call.server.mysql)));
  return {};
}

Result<LogAppActiveUserResponse, CommonWebError> log_from_query(Call& call, Query<LogAppActiveUserRequest> report) {
  log_info("Logging active user: {}", debug(report.value));
  // Query and JSON reports share one type, so total_generation_count=8 in a query would otherwise
  // be stored. The log line above still shows the counts as they were sent.
  report.value.counts = {};  // counts are only accepted from JSON reports
  return log_app_active_user(call, *report);
}

Result<LogAppActiveUserResponse, CommonWebError> log_from_json(Call& call, LogAppActiveUserRequest report) {
  log_info("Logging active user (JSON): {}", debug(report));
  return log_app_active_user(call, report);
}

}  // namespace

http::Response log_app_active_user_handler(Call& call) { return answer(call, log_from_query); }
http::Response log_app_active_user_json_handler(Call& call) { return answer(call, log_from_json); }
