#pragma once
// Between threads: many add, one takes everything. When it is full the oldest element makes room.
#include <deque>
#include <mutex>
#include <optional>

template <class T>
class BoundedQueue {
 public:
  explicit BoundedQueue(size_t capacity) : capacity_(capacity) {}

  // What had to go, if anything.
  std::optional<T> push(T element) {
    std::lock_guard lock(mutex_);
    elements_.push_back(std::move(element));
    if (elements_.size() <= capacity_) return std::nullopt;
    auto oldest = std::move(elements_.front());
    elements_.pop_front();
    return oldest;
  }

  std::deque<T> take_all() {
    std::lock_guard lock(mutex_);
    return std::exchange(elements_, {});
  }

  size_t capacity() const { return capacity_; }

 private:
  const size_t capacity_;
  std::mutex mutex_;
  std::deque<T> elements_;
};
