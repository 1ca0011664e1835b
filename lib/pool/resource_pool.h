#pragma once
// Lends connections to tasks and threads, no more than a number at a time. A quarter is kept for addresses that have
// none, and one address may have all the others while nobody else asks.
#include <deque>

#include "lib/runtime/fair_semaphore.h"

// A connection tells whether it is_reusable(), and whether it still is_alive(idle time) before it is lent again.
template <class Resource>
class ResourcePool {
 public:
  ResourcePool(size_t most, size_t always_kept)
      : permits_({.shared = most - most / 4, .reserved_for_new_addresses = most / 4, .for_own_work = most}),
        always_kept_(always_kept) {}

  // The right to have a connection, and one that is open already, if there is any. Nothing: the deadline passed.
  std::optional<runtime::FairSemaphore::Permit> acquire(std::unique_ptr<Resource>& resource,
                                                        runtime::Deadline deadline) {
    auto permit = permits_.acquire_resource(deadline);
    if (!permit) return std::nullopt;
    auto last = take_idle();
    if (last.resource && last.resource->is_alive(runtime::Clock::now() - last.since))
      resource = std::move(last.resource);
    return permit;
  }

  // Before the place goes back, so that whoever gets that finds the connection.
  void release(std::unique_ptr<Resource> resource) {
    if (!resource->is_reusable()) return;
    std::unique_ptr<Resource> unwanted;  // closed after the lock is gone
    auto now = runtime::Clock::now();
    std::lock_guard lock(mutex_);
    idle_.push_back({std::move(resource), now});
    if (idle_.size() <= always_kept_ || now - idle_.front().since < longest_idle_time) return;
    unwanted = std::move(idle_.front().resource);
    idle_.pop_front();
  }

  void close_idle() {
    std::deque<Idle> unwanted;  // closed after the lock is gone
    std::lock_guard lock(mutex_);
    unwanted.swap(idle_);
  }

 private:
  static constexpr auto longest_idle_time = std::chrono::minutes(10);

  struct Idle {
    std::unique_ptr<Resource> resource;
    runtime::Clock::time_point since;
  };

  Idle take_idle() {
    std::lock_guard lock(mutex_);
    if (idle_.empty()) return {};
    Idle last = std::move(idle_.back());
    idle_.pop_back();
    return last;
  }

  runtime::FairSemaphore permits_;
  const size_t always_kept_;
  std::mutex mutex_;
  std::deque<Idle> idle_;  // the last used at the end
};
