#pragma once
// Alerts for the people who run the system. Raising one only queues it; a thread of its own sends it.
#include <functional>
#include <memory>

#include "lib/pager/notification_details.h"

// Who raises the alerts of this process.
struct PagerSettings {
  std::string application_name, environment, hostname, service_id;
  size_t queue_capacity = 256;
};

using PagerBackend = std::function<Result<void>(const PagerSettings&, const NotificationDetails&)>;

// A shared handle; copies use the same queue.
class Pager {
 public:
  Pager() = default;  // pages nobody
  Pager(PagerSettings settings, PagerBackend backend);

  // Never waits. A full queue loses its oldest alert.
  void enqueue_page(NotificationDetails alert) const;

  // Sends alerts as they come until shutdown_worker(); what is queued then may be lost.
  void run_worker() const;
  void shutdown_worker() const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};
