#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "lib/result/result.h"
#include "lib/runtime/runtime.h"

// Public keys that a third party publishes and sometimes changes. They are fetched when they are needed. Anyone can
// cause that, so simultaneous callers share one fetch, and after a failure, there is no new one for a second. Copies
// share the keys.
template <class Keys, class E = Error>
class PublishedKeys {
 public:
  using Clock = std::chrono::steady_clock;

  PublishedKeys(std::function<Result<Keys, E>()> fetch, Clock::duration lifetime)
      : shared_(std::make_shared<Shared>(std::move(fetch), lifetime)) {}

  Result<Keys, E> get() const {
    std::unique_lock lock(shared_->mutex);
    if (shared_->keys && Clock::now() - shared_->fetched_at < shared_->lifetime) return *shared_->keys;
    return fetch(lock);
  }

  // Fetches the keys again and returns them. Use this if none of the known keys matches. For a minute after such a
  // fetch, returns the known keys instead, because anyone can send something that matches no key.
  Result<Keys, E> get_newer() const {
    std::unique_lock lock(shared_->mutex);
    if (shared_->keys && Clock::now() < shared_->next_look) return *shared_->keys;
    auto newer = fetch(lock);
    if (newer) shared_->next_look = Clock::now() + std::chrono::minutes(1);
    return newer;
  }

 private:
  struct Fetching {
    std::vector<runtime::Parker> waiting = {};
    std::optional<Result<Keys, E>> outcome = {};
    std::exception_ptr exception = {};
    Clock::time_point ended_at = {};

    Result<Keys, E> result() const {
      if (exception) std::rethrow_exception(exception);
      return *outcome;
    }
  };
  struct Shared {
    std::function<Result<Keys, E>()> fetch;
    Clock::duration lifetime;
    std::mutex mutex = {};
    std::optional<Keys> keys = {};
    Clock::time_point fetched_at = {}, next_look = {};
    std::shared_ptr<Fetching> last = {};
  };

  // Unlocks the mutex while waiting. If a fetch throws an exception, all callers that wait for it get that exception,
  // and the next caller starts a new fetch.
  Result<Keys, E> fetch(std::unique_lock<std::mutex>& lock) const {
    auto last = shared_->last;
    if (last && !last->outcome) return wait(lock, *last);
    if (last && !*last->outcome && Clock::now() < last->ended_at + std::chrono::seconds(1)) return *last->outcome;

    auto own = shared_->last = std::make_shared<Fetching>();
    lock.unlock();
    std::optional<Result<Keys, E>> outcome;
    try {
      outcome = shared_->fetch();
    } catch (...) { own->exception = std::current_exception(); }
    lock.lock();
    own->outcome = outcome;
    own->ended_at = Clock::now();
    if (!outcome) {
      shared_->last = nullptr;
    } else if (*outcome) {
      shared_->keys = **outcome;
      shared_->fetched_at = own->ended_at;
    }
    for (auto& parker : own->waiting) parker.unpark();
    return own->result();
  }

  static Result<Keys, E> wait(std::unique_lock<std::mutex>& lock, Fetching& fetching) {
    auto parker = fetching.waiting.emplace_back();
    lock.unlock();
    parker.park();
    lock.lock();
    return fetching.result();
  }

  std::shared_ptr<Shared> shared_;
};
