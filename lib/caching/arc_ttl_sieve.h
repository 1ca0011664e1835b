#pragma once
#include <chrono>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "lib/result/result.h"

// An in-memory cache that keeps at most `capacity` values, each for a limited time. When it is full, it evicts values
// with the SIEVE algorithm: it searches from old to new values, starting where the previous search ended, for one that
// was not read since the last search passed it. Copies of the cache share the values.
template <class Key, class Value, class Clock = std::chrono::steady_clock>
class ArcTtlSieve {
 public:
  static Result<ArcTtlSieve> with_capacity_and_ttl_duration(size_t capacity, typename Clock::duration lifetime) {
    if (capacity == 0) return fail("capacity must be greater than 0");
    return ArcTtlSieve(capacity, lifetime);
  }

  std::optional<Value> get_copy(const Key& key) const {
    std::lock_guard lock(shared_->mutex);
    auto found = shared_->by_key.find(key);
    if (found == shared_->by_key.end()) return std::nullopt;
    auto entry = found->second;
    if (Clock::now() - entry->stored_at >= shared_->lifetime) {
      shared_->remove(entry);
      return std::nullopt;
    }
    entry->visited = true;
    return entry->value;
  }

  void store_copy(const Key& key, Value value) const {
    std::lock_guard lock(shared_->mutex);
    if (auto found = shared_->by_key.find(key); found != shared_->by_key.end()) {
      found->second->value = std::move(value);
      found->second->stored_at = Clock::now();
      found->second->visited = true;
      return;
    }
    if (shared_->by_key.size() == shared_->capacity) shared_->evict();
    shared_->entries.push_back({key, std::move(value), Clock::now()});
    shared_->by_key.emplace(key, std::prev(shared_->entries.end()));
  }

 private:
  struct Entry {
    Key key;
    Value value;
    typename Clock::time_point stored_at;
    bool visited = false;
  };
  using Place = typename std::list<Entry>::iterator;

  struct Shared {
    size_t capacity;
    typename Clock::duration lifetime;
    std::mutex mutex = {};
    std::list<Entry> entries = {};  // oldest first
    std::map<Key, Place> by_key = {};
    Place hand = entries.end();  // where the next search for a value to evict begins

    void remove(Place entry) {
      by_key.erase(entry->key);
      bool under_hand = entry == hand;
      auto next = entries.erase(entry);
      if (under_hand) hand = next;
    }
    void evict() {
      for (;; ++hand) {
        if (hand == entries.end()) hand = entries.begin();
        if (!hand->visited) return remove(hand);
        hand->visited = false;
      }
    }
  };

  ArcTtlSieve(size_t capacity, typename Clock::duration lifetime)
      : shared_(std::make_shared<Shared>(capacity, lifetime)) {}
  std::shared_ptr<Shared> shared_;
};
