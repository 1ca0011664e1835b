/*
 * Passes alerts from the threads that raise them to one loop that sends them. enqueue_page puts an
 * alert in the bounded queue and wakes run_worker, which takes everything queued and hands it to
 * the backend one by one. Without shared state, these methods do nothing.
 */
#include "lib/pager/pager.h"

#include "lib/data/bounded_queue.h"
#include "lib/log/log.h"

using namespace std::chrono_literals;

struct Pager::Shared {
  PagerSettings settings;
  PagerBackend backend;
  // Its initializer reads settings, which must therefore be declared earlier.
  BoundedQueue<NotificationDetails> queue{settings.queue_capacity};
  std::atomic<bool> is_shut_down = false;
  runtime::Parker worker;

  void send(const NotificationDetails& alert);
};

Pager::Pager(PagerSettings settings, PagerBackend backend)
    : shared_(std::make_shared<Shared>(std::move(settings), std::move(backend))) {}

void Pager::enqueue_page(NotificationDetails alert) const {
  if (!shared_) return;
  if (auto dropped = shared_->queue.push(std::move(alert))) {
    log_warn("Pager queue full (max={}). Dropped oldest: {}", shared_->queue.capacity(), dropped->title);
    log_warn("Pager queue overflow: dropped '{}'", dropped->title);
  }
  shared_->worker.unpark();
}

void Pager::run_worker() const {
  if (!shared_) return;
  log_info("Pager worker thread started.");
  while (!shared_->is_shut_down) {
    auto alerts = shared_->queue.take_all();
    if (alerts.empty()) shared_->worker.park();
    for (auto& alert : alerts)
      if (!shared_->is_shut_down) shared_->send(alert);
  }
  log_info("Pager worker thread stopped.");
}

void Pager::Shared::send(const NotificationDetails& alert) {
  constexpr int most_attempts = 3;
  // Tries up to three times, a second apart, and then gives the alert up. Meanwhile the alerts
  // behind it wait.
  for (int attempt = 1;; ++attempt) {
    auto sent = backend(settings, alert);
    if (sent) return;
    log_error("Could not send alert '{}', attempt {}: {}", alert.title, attempt, sent.error().debug());
    if (attempt == most_attempts || is_shut_down) return;
    runtime::sleep_for(1s);
  }
}

void Pager::shutdown_worker() const {
  if (!shared_) return;
  log_info("Pager: signaling worker shutdown.");
  // The flag must be set before the wake-up, so that the worker finds it and leaves its loop
  // instead of parking again.
  shared_->is_shut_down = true;
  log_info("Pager: notifying threads blocking on queue of shutdown.");
  shared_->worker.unpark();
}
