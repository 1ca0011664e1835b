#pragma once
// A pool of connections or other resources for tasks and threads. A quarter of them is reserved for client addresses
// that hold none. A single address may use all the others as long as no other address needs them.
#include <deque>

#include "lib/runtime/fair_semaphore.h"

// `Resource` must have two functions. A resource is destroyed if is_reusable() returns false when it is released, or if
// is_alive(idle_time) returns false before it is used again.
template <class Resource>
class ResourcePool {
 public:
  ResourcePool(size_t most, size_t always_kept)
      : permits_({.shared = most - most / 4, .reserved_for_new_addresses = most / 4, .for_own_work = most}),
        always_kept_(always_kept) {}

  // Waits for a permit to use a resource. Returns nullopt if the deadline passed. Sets `resource` if an idle one is
  // available. Otherwise, the caller creates a new one.
  std::optional<runtime::FairSemaphore::Permit> acquire(std::unique_ptr<Resource>& resource,
                                                        runtime::Deadline deadline) {
    auto permit = permits_.acquire_resource(deadline);
    if (!permit) return std::nullopt;
    auto last = take_idle();
    if (last.resource && last.resource->is_alive(runtime::Clock::now() - last.since))
      resource = std::move(last.resource);
    return permit;
  }

  // Puts a resource back into the pool. Call this before you release the permit, so that the next holder of the permit
  // finds the resource.
  void release(std::unique_ptr<Resource> resource) {
    if (!resource->is_reusable()) return;
    std::unique_ptr<Resource> unwanted;  // destroyed after the mutex is unlocked
    auto now = runtime::Clock::now();
    std::lock_guard lock(mutex_);
    idle_.push_back({std::move(resource), now});
    if (idle_.size() <= always_kept_ || now - idle_.front().since < longest_idle_time) return;
    unwanted = std::move(idle_.front().resource);
    idle_.pop_front();
  }

  void close_idle() {
    std::deque<Idle> unwanted;  // destroyed after the mutex is unlocked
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
  std::deque<Idle> idle_;  // the most recently used one comes last
};
