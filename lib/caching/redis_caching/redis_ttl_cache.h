#pragma once
// Records cached as JSON in Redis, each for the cache's time to live:
//
//   if (auto user = TRY(cache.get_from_cache<SessionUser>(key))) return user;
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "lib/json/json.h"
#include "lib/redis/redis.h"

struct RedisCacheError {
  enum class Kind : uint8_t {
    NoConnection,  // the cache is out of reach; go on without it
    Failed,        // a command failed
  } kind;
  std::string message;
  std::string display() const { return message; }
};

class RedisTtlCache {
 public:
  RedisTtlCache(redis::Pool pool, std::chrono::seconds time_to_live)
      : pool_(std::move(pool)), time_to_live_(time_to_live) {}

  // The key under which Redis keeps the value.
  static std::string cache_key(std::string_view key) { return "_c:" + std::string(key); }

  template <class T>
  Result<std::optional<T>, RedisCacheError> get_from_cache(std::string_view key) const {
    T value{};
    if (!TRY(get(key, reflect::type_of<T>(), &value))) return std::nullopt;
    return value;
  }
  template <class T>
  Result<void, RedisCacheError> persist_to_cache(std::string_view key, const T& value) const {
    return persist(key, json::write(value));
  }
  Result<void, RedisCacheError> delete_from_cache(std::string_view key) const;

 private:
  // False: the cache doesn't have the key, or not with all that the record needs.
  Result<bool, RedisCacheError> get(std::string_view key, const reflect::Type& type, void* value) const;
  Result<void, RedisCacheError> persist(std::string_view key, std::string_view json) const;
  redis::Pool pool_;
  std::chrono::seconds time_to_live_;
};
