#include "lib/caching/redis_caching/redis_ttl_cache.h"

#include "lib/json/read_back.h"

static RedisCacheError from_redis(const redis::RedisError& error) {
  bool refused = error.kind == redis::RedisError::Kind::Refused;
  return {refused ? RedisCacheError::Kind::Failed : RedisCacheError::Kind::NoConnection, error.message};
}

Result<bool, RedisCacheError> RedisTtlCache::get(std::string_view key, const reflect::Type& type, void* value) const {
  auto reply = pool_.command("GET", cache_key(key));
  if (!reply) return fail(from_redis(reply.error()));
  auto text = std::move(*reply).text();
  return text && json::read_back_into(*text, type, value);  // servers of another version write here too
}

Result<void, RedisCacheError> RedisTtlCache::persist(std::string_view key, std::string_view json) const {
  auto reply = pool_.command("SETEX", cache_key(key), std::to_string(time_to_live_.count()), json);
  if (!reply) return fail(from_redis(reply.error()));
  return {};
}

Result<void, RedisCacheError> RedisTtlCache::delete_from_cache(std::string_view key) const {
  auto reply = pool_.command("DEL", cache_key(key));
  if (!reply) return fail(from_redis(reply.error()));
  return {};
}
