/*
 * Keeps the values in a map behind one mutex, in a block that all copies of a cache point to.
 * Lookups skip expired values but leave them in the map; the next store removes them. There is no
 * limit on the number of values.
 */
#pragma once
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

// An in-memory cache for any number of values. Each value expires a fixed time after it was stored. Copies of the cache
// share the values.
template <class Key, class Value, class Clock = std::chrono::steady_clock>
class MultiItemTtlCache {
 public:
  static MultiItemTtlCache create_with_duration(typename Clock::duration lifetime) {
    return MultiItemTtlCache(lifetime);
  }

  std::optional<Value> copy_without_bump_if_unexpired(const Key& key) const {
    std::lock_guard lock(shared_->mutex);
    auto found = shared_->entries.find(key);
    if (found == shared_->entries.end() || has_expired(found->second)) return std::nullopt;
    return found->second.value;
  }
  void store_copy(const Key& key, Value value) const {
    std::lock_guard lock(shared_->mutex);
    // Visits every entry, so a store takes longer the more values there are. Without it, keys that
    // are not stored again would stay forever.
    std::erase_if(shared_->entries, [&](const auto& entry) { return has_expired(entry.second); });
    shared_->entries.insert_or_assign(key, Entry{std::move(value), Clock::now()});
  }

 private:
  struct Entry {
    Value value;
    typename Clock::time_point stored_at;
  };
  struct Shared {
    typename Clock::duration lifetime;
    std::mutex mutex = {};
    std::map<Key, Entry> entries = {};
  };
  explicit MultiItemTtlCache(typename Clock::duration lifetime) : shared_(std::make_shared<Shared>(lifetime)) {}
  // Call this with the mutex locked, since the entry belongs to the shared map.
  bool has_expired(const Entry& entry) const { return Clock::now() - entry.stored_at > shared_->lifetime; }
  std::shared_ptr<Shared> shared_;
};
