/*
 * Measures database health with a real query and turns the outcome into a recorded success or a
 * recorded, logged and paged failure. A single check runs in three stages: get a connection, run
 * the query in a task of its own, and wait for that task.
 */
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/threads/background_tasks.h"

using namespace std::chrono_literals;

static void report_failure(const ServerState& state, const Error& error) {
  state.database_health.record_failure();
  log_error("Database health check failed: {}", error.display());
  state.pager.enqueue_page({.title = "Database health check failed on " + state.hostname, .error = error});
}

void check_database_health_once(const ServerState& state, std::chrono::seconds patience) {
  // Acquiring a connection has a time limit. The query has none, because retries would only pile up in a database that
  // hangs.
  auto connection = state.mysql.acquire();
  if (!connection) return report_failure(state, connection.error());

  // The task writes to now and uses the connection by reference, so this function must not return
  // before the task has unparked it.
  Result<DateTime, DatabaseError> now;
  runtime::Parker responded;
  runtime::spawn([&, responded]() mutable {
    now = Transactor(*connection).fetch_one<DateTime>("SELECT NOW()");
    responded.unpark();
  });
  // Waiting never gives up. With a patience of 10 seconds, failures are reported after 10, 20 and
  // 30 seconds, and a late answer still counts as a success.
  for (auto waited = patience; !responded.park(runtime::after(patience)); waited += patience)
    report_failure(state, Error(fmt::format("the database has not responded for {} seconds", waited.count())));
  if (now) state.database_health.record_success(*now);
  else report_failure(state, now.error());
}

void check_database_health(const ServerState& state) {
  // The lower bound of one second keeps a setting of 0 from querying without a pause.
  auto interval = std::max(get_env_duration_seconds_or_default("HEALTH_CHECK_INTERVAL_SECS", 3s), 1s);
  for (;; runtime::sleep_for(interval)) check_database_health_once(state);
}
