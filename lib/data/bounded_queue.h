#pragma once
// A thread-safe queue of limited size, to which many threads add elements while one takes them all at once.
#include <deque>
#include <mutex>
#include <optional>

template <class T>
class BoundedQueue {
 public:
  explicit BoundedQueue(size_t capacity) : capacity_(capacity) {}

  // Adds an element. If the queue was full, removes the oldest one and returns it.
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
