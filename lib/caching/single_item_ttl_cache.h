#pragma once
#include <chrono>
#include <memory>
#include <mutex>
#include <optional>

// An in-memory cache for a single value, which expires a fixed time after it was stored. Copies of the cache share the
// value.
template <class Value, class Clock = std::chrono::steady_clock>
class SingleItemTtlCache {
 public:
  static SingleItemTtlCache create_with_duration(typename Clock::duration lifetime) {
    return SingleItemTtlCache(lifetime);
  }

  std::optional<Value> grab_copy_without_bump_if_unexpired() const {
    std::lock_guard lock(shared_->mutex);
    if (Clock::now() - shared_->stored_at >= shared_->lifetime) return std::nullopt;
    return shared_->value;
  }
  // Returns the value even if it has expired, and treats it as fresh again. Use this if no newer value is available.
  std::optional<Value> grab_even_expired_and_bump() const {
    std::lock_guard lock(shared_->mutex);
    shared_->stored_at = Clock::now();
    return shared_->value;
  }
  void store_copy(Value value) const {
    std::lock_guard lock(shared_->mutex);
    shared_->value = std::move(value);
    shared_->stored_at = Clock::now();
  }

 private:
  struct Shared {
    typename Clock::duration lifetime;
    std::mutex mutex = {};
    std::optional<Value> value = {};
    typename Clock::time_point stored_at = {};
  };
  explicit SingleItemTtlCache(typename Clock::duration lifetime) : shared_(std::make_shared<Shared>(lifetime)) {}
  std::shared_ptr<Shared> shared_;
};
