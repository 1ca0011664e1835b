#pragma once
// Sends alerts to the people who run the system. enqueue_page() only adds an alert to a queue, and a background thread
// sends it.
#include <functional>
#include <memory>

#include "lib/pager/notification_details.h"

// Describes the process that sends the alerts.
struct PagerSettings {
  std::string application_name, environment, hostname, service_id;
  size_t queue_capacity = 256;
};

using PagerBackend = std::function<Result<void>(const PagerSettings&, const NotificationDetails&)>;

// A shared handle; copies use the same queue.
class Pager {
 public:
  Pager() = default;  // sends nothing
  Pager(PagerSettings settings, PagerBackend backend);

  // Never waits. If the queue is full, the oldest alert is lost.
  void enqueue_page(NotificationDetails alert) const;

  // Sends alerts until shutdown_worker() is called. Alerts that are still queued then may be lost.
  void run_worker() const;
  void shutdown_worker() const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};
