#pragma once
// Collects metrics about requests while they are served, and sends them in the background.
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "lib/result/result.h"

struct RequestSample {
  std::string route, method;
  int status_code = 0;
  double duration_ms = 0;
  int64_t time = 0;  // seconds since the epoch
};

using MetricsBackend = std::function<Result<void>(const std::vector<RequestSample>&)>;

// A shared handle; copies use the same queue.
class MetricsCollector {
 public:
  MetricsCollector() = default;  // metrics are off
  explicit MetricsCollector(MetricsBackend backend);

  // Never waits. If the queue is full, the oldest sample is lost.
  void record_request(std::string_view route, std::string_view method, int status_code, double duration_ms) const;

  // Sends the collected samples every ten seconds. After drain(), sends the remaining ones and returns.
  void run_worker() const;
  void drain() const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};
