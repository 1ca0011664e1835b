/*
 * Counts successes or failures in a row under a mutex; each result clears the opposite count, so
 * at most one is set.
 */
#include "service/web/lumora_web/state/health_check_status.h"

void HealthCheckStatus::record_success(DateTime database_time) const {
  std::lock_guard lock(shared_->mutex);
  auto& health = shared_->health;
  health.is_healthy = true;
  health.consecutive_healthy_count = health.consecutive_healthy_count.value_or(0) + 1;
  health.consecutive_unhealthy_count.reset();
  health.last_database_time = database_time;
}

void HealthCheckStatus::record_failure() const {
  std::lock_guard lock(shared_->mutex);
  auto& health = shared_->health;
  // The time of the last success is kept, so that it remains visible during an outage.
  health.is_healthy = false;
  health.consecutive_unhealthy_count = health.consecutive_unhealthy_count.value_or(0) + 1;
  health.consecutive_healthy_count.reset();
}

DatabaseHealth HealthCheckStatus::get_health_check_status() const {
  std::lock_guard lock(shared_->mutex);
  return shared_->health;
}
