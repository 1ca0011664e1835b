#pragma once
// The results of the last health checks of the database. Copies share the same results.
#include <memory>
#include <mutex>
#include <optional>

#include "lib/time/time.h"

struct DatabaseHealth {
  bool is_healthy = false;
  std::optional<uint64_t> consecutive_healthy_count, consecutive_unhealthy_count;
  std::optional<DateTime> last_database_time;  // the database's clock at the last success
};

class HealthCheckStatus {
 public:
  void record_success(DateTime database_time) const;
  void record_failure() const;
  DatabaseHealth get_health_check_status() const;

 private:
  struct Shared {
    std::mutex mutex;
    DatabaseHealth health;
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
