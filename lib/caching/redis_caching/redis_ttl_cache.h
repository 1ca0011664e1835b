#pragma once
// Caches records as JSON in Redis, each for the cache's time to live:
//
//   if (auto user = cache.get_from_cache<SessionUser>(key)) return user;
//
// The cache only saves time, so its functions never fail. An error of Redis is logged, and the caller continues as if
// the value had not been cached.
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "lib/json/json.h"
#include "lib/redis/redis.h"

class RedisTtlCache {
 public:
  RedisTtlCache(redis::Pool pool, std::chrono::seconds time_to_live) : RedisTtlCache(pool, pool, time_to_live) {}
  // Uses another pool for deletions, which should be more patient: if a deletion fails, the cache returns the old value
  // until its time to live is over.
  RedisTtlCache(redis::Pool pool, redis::Pool deletion_pool, std::chrono::seconds time_to_live)
      : pool_(std::move(pool)), deletion_pool_(std::move(deletion_pool)), time_to_live_(time_to_live) {}

  // The key under which Redis keeps the value.
  static std::string cache_key(std::string_view key) { return "_c:" + std::string(key); }

  template <class T>
  std::optional<T> get_from_cache(std::string_view key) const {
    std::optional<T> value(std::in_place);
    if (!get(key, reflect::type_of<T>(), &*value)) value.reset();
    return value;
  }
  template <class T>
  void persist_to_cache(std::string_view key, const T& value) const {
    persist(key, json::write(value));
  }
  void delete_from_cache(std::string_view key) const;
  // Deletes a value that is no longer valid in the database either. A simultaneous request that read it there before
  // can't put it back.
  void delete_for_good(std::string_view key) const;

 private:
  // Returns false if the cache doesn't have a complete record for the key.
  bool get(std::string_view key, const reflect::Type& type, void* value) const;
  void persist(std::string_view key, std::string_view json) const;
  redis::Pool pool_, deletion_pool_;
  std::chrono::seconds time_to_live_;
};
