/*
 * Reports whether the database is healthy, together with the build, the host and the uptime of
 * this server. The handler reads the last recorded status, copies it into the response and, if it
 * is unhealthy, queues an alert before it answers with status 500.
 */
#include "lib/json/naive_date_time.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct HealthCheckResponse {
  bool success = true;
  bool is_healthy;
  // Written without a time zone, whereas startup_time ends with "Z".
  std::optional<NaiveDateTime> last_db_time;
  // Only the count of the current state has a value: after two failures in a row, the unhealthy
  // count is 2 and the healthy one is null.
  std::optional<uint64_t> healthy_check_consecutive_count, unhealthy_check_consecutive_count;
  std::string server_build_sha, server_hostname;
  DateTime startup_time;
  uint64_t seconds_since_startup;
};

void page(const Call& call, const DatabaseHealth& health, uint64_t seconds_since_startup) {
  const ServerState& server = call.server;
  auto count = health.consecutive_unhealthy_count;
  auto time = health.last_database_time;
  NotificationDetails alert{.title = "Health check unhealthy on " + server.hostname};
  alert.description = fmt::format(
      "Health check returned unhealthy.\n\nHostname: {}\nBuild SHA: {}\nSeconds since startup: {}\n"
      "Unhealthy consecutive count: {}\nLast DB time: {}",
      server.hostname, server.build_sha, seconds_since_startup, count ? fmt::format("Some({})", *count) : "None",
      time ? fmt::format("Some({})", format_rfc3339(*time)) : "None");
  alert.http_method = call.request.method;
  alert.http_path = call.request.path;
  // Only queues the alert; the pager's worker sends it.
  server.pager.enqueue_page(std::move(alert));
}

// Runs no query, because a background task keeps the database's status up to date.
Result<JsonReply<HealthCheckResponse>, CommonWebError> get_health_check(Call& call) {
  const ServerState& server = call.server;
  auto health = server.database_health.get_health_check_status();
  // The clock may have been set back since the start. A difference of -5 seconds is reported as 5,
  // where a plain conversion to unsigned would give a huge number.
  HealthCheckResponse response{.is_healthy = health.is_healthy,
                               .healthy_check_consecutive_count = health.consecutive_healthy_count,
                               .unhealthy_check_consecutive_count = health.consecutive_unhealthy_count,
                               .server_build_sha = server.build_sha,
                               .server_hostname = server.hostname,
                               .startup_time = server.started_at,
                               .seconds_since_startup = uint64_t(std::abs((utc_now() - server.started_at).count()))};
  if (health.last_database_time) response.last_db_time = {*health.last_database_time};
  // Takes the seconds from the response, so that the alert and the answer agree.
  if (!health.is_healthy) page(call, health, response.seconds_since_startup);
  // The status repeats is_healthy for monitors that don't read the body.
  return JsonReply(response, health.is_healthy ? 200 : 500);
}

}  // namespace

http::Response get_health_check_handler(Call& call) { return answer(call, get_health_check); }
