#include "lib/metrics/metrics.h"

#include "lib/data/bounded_queue.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

using namespace std::chrono_literals;

static constexpr size_t queue_capacity = 100'000;
static constexpr size_t most_samples_at_once = 10'000;  // keeps one delivery well below a megabyte

struct MetricsCollector::Shared {
  MetricsBackend backend;
  BoundedQueue<RequestSample> queue{queue_capacity};
  std::atomic<bool> is_draining = false;
  runtime::Parker worker;

  void flush();
};

MetricsCollector::MetricsCollector(MetricsBackend backend) : shared_(std::make_shared<Shared>(std::move(backend))) {}

void MetricsCollector::record_request(std::string_view route, std::string_view method, int status_code,
                                      double duration_ms) const {
  if (!shared_) return;
  auto now = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
  shared_->queue.push({std::string(route), std::string(method), status_code, duration_ms, now});
}

void MetricsCollector::run_worker() const {
  if (!shared_) return;
  while (!shared_->is_draining) {
    shared_->worker.park(runtime::after(10s));
    shared_->flush();
  }
  shared_->flush();  // samples that were added during the last delivery
}

void MetricsCollector::drain() const {
  if (!shared_) return;
  shared_->is_draining = true;
  shared_->worker.unpark();
}

void MetricsCollector::Shared::flush() {
  auto samples = queue.take_all();
  while (!samples.empty()) {
    auto end = samples.begin() + std::min(samples.size(), most_samples_at_once);
    std::vector<RequestSample> batch(std::move_iterator(samples.begin()), std::move_iterator(end));
    samples.erase(samples.begin(), end);
    auto sent = backend(batch);
    if (!sent) log_warn("Could not send the metrics of {} requests: {}", batch.size(), sent.error().debug());
  }
}
