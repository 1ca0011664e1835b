/*
 * Carries out the cache's reads, writes and deletions as Redis commands, and turns an error of
 * Redis into a log line and an empty result. delete_for_good leaves a marker beside the deleted
 * value, for which persist looks after each write.
 */
#include "lib/caching/redis_caching/redis_ttl_cache.h"

#include "lib/json/read_back.h"
#include "lib/log/log.h"

template <class Reply>
static std::optional<Reply> reply_of(Result<Reply, redis::RedisError> answer) {
  if (answer) return *std::move(answer);
  log_warn("redis cache failure: {}", answer.error().display());
  return std::nullopt;
}

bool RedisTtlCache::get(std::string_view key, const reflect::Type& type, void* value) const {
  auto reply = reply_of(pool_.command("GET", cache_key(key)));
  auto text = reply ? std::move(*reply).text() : std::nullopt;
  return text && json::read_back_into(*text, type, value);  // other versions of the server may write other fields
}

// For "voice:1" this is "_c:voice:1:deleted".
static std::string deletion_key(std::string_view key) { return RedisTtlCache::cache_key(key) + ":deleted"; }

// The write has to precede the check. If the marker is set before EXISTS, the value is deleted
// here. If it is set later, the DEL that follows it in delete_for_good removes the value.
void RedisTtlCache::persist(std::string_view key, std::string_view json) const {
  auto replies =
      reply_of(pool_.pipeline({{"SETEX", cache_key(key), std::to_string(time_to_live_.count()), std::string(json)},
                               {"EXISTS", deletion_key(key)}}));
  if (replies && replies->back().integer) delete_from_cache(key);
}

// With DEL first, a persist between the two commands would find no marker, and its value would
// stay.
void RedisTtlCache::delete_for_good(std::string_view key) const {
  reply_of(deletion_pool_.pipeline(
      {{"SETEX", deletion_key(key), std::to_string(time_to_live_.count()), ""}, {"DEL", cache_key(key)}}));
}

void RedisTtlCache::delete_from_cache(std::string_view key) const {
  reply_of(deletion_pool_.command("DEL", cache_key(key)));
}
