#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/threads/background_tasks.h"

using namespace std::chrono_literals;

void check_database_health(const ServerState& state) {
  auto interval = std::max(get_env_duration_seconds_or_default("HEALTH_CHECK_INTERVAL_SECS", 3s), 1s);
  for (;; runtime::sleep_for(interval)) {
    auto now = Transactor(state.mysql).fetch_one<DateTime>("SELECT NOW()");
    if (now) {
      state.database_health.record_success(*now);
      continue;
    }
    state.database_health.record_failure();
    log_error("Database health check failed: {}", now.error().display());
    state.pager.enqueue_page({.title = "Database health check failed on " + state.hostname, .error = now.error()});
  }
}
