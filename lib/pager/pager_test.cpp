/*
 * Runs the pager's worker on its own thread against a backend that records titles instead of
 * sending anything. The test thread queues alerts and then blocks in wait_for() until the worker
 * has delivered enough of them. A started worker must be shut down before it is joined, because
 * run_worker() doesn't return earlier.
 */
#include "lib/pager/pager.h"

#include <gtest/gtest.h>

#include <thread>

// Records the titles of the alerts that were sent. The first `failures` attempts fail.
struct Backend {
  // Goes on counting below zero. With 1, the first attempt fails and the second one is recorded.
  int failures = 0;
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<std::string> sent;

  PagerBackend function() {
    return [this](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
      std::lock_guard lock(mutex);
      if (failures-- > 0) return fail("no connection");
      sent.push_back(alert.title);
      changed.notify_all();
      return {};
    };
  }
  // Returns a copy made under the lock. A timeout shows only as missing titles.
  std::vector<std::string> wait_for(size_t count) {
    std::unique_lock lock(mutex);
    changed.wait_for(lock, std::chrono::seconds(10), [&] { return sent.size() >= count; });
    return sent;
  }
};

TEST(Pager, SendsAlertsInOrderAndTriesAgain) {
  Backend backend{.failures = 1};
  Pager pager({}, backend.function());
  std::thread worker([&] { pager.run_worker(); });
  pager.enqueue_page({.title = "first"});
  // The copy shares the queue, so the same worker sends this alert.
  Pager(pager).enqueue_page({.title = "second"});
  EXPECT_EQ(backend.wait_for(2), (std::vector<std::string>{"first", "second"}));
  pager.enqueue_page({.title = "third"});
  EXPECT_EQ(backend.wait_for(3).size(), 3u);
  pager.shutdown_worker();
  worker.join();
}

TEST(Pager, AFullQueueLosesItsOldestAlert) {
  Backend backend;
  Pager pager({.queue_capacity = 2}, backend.function());
  // Queued before the worker starts, so that nothing leaves the queue in between: "three" finds
  // two alerts and displaces "one".
  for (auto title : {"one", "two", "three"}) pager.enqueue_page({.title = title});
  std::thread worker([&] { pager.run_worker(); });
  EXPECT_EQ(backend.wait_for(2), (std::vector<std::string>{"two", "three"}));
  pager.shutdown_worker();
  worker.join();
}

TEST(Pager, AlertsCarryTheTraceIdOfTheirTask) {
  runtime::task_values().trace_id = "trace_x";
  EXPECT_EQ(NotificationDetails{.title = "title"}.trace_id, "trace_x");
  runtime::task_values().trace_id.clear();
  Pager().enqueue_page({.title = "goes nowhere"});
}

TEST(Pager, FindsErrorNames) {
  EXPECT_EQ(try_error_name(Error("query failed", Error("DatabaseError::PoolTimedOut after 30s"))),
            "DatabaseError::PoolTimedOut");
  EXPECT_EQ(try_error_name(Error("no such name: x1")), std::nullopt);
}
