/*
 * Reads texts from Redis and logs each failure. The two functions differ in what they do if the
 * command is refused: read_extra_status() goes on as if there were no value, while
 * read_pinned_list() fails.
 */
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"

#include "lib/log/log.h"

Result<std::optional<std::string>, CommonWebError> read_extra_status(const redis::Pool& redis, const std::string& key,
                                                                     std::string_view out_of_reach) {
  auto reply = redis.command("GET", key);
  if (reply) return std::move(*reply).text();
  // Any other kind of error is passed on, so that the caller doesn't mistake it for a missing
  // status.
  if (reply.error().kind != redis::RedisError::Kind::Refused) {
    log_error("{}: {}", out_of_reach, reply.error().display());
    return fail(reply.error());
  }
  log_error("redis error: {}", reply.error().display());
  return std::nullopt;
}

Result<std::string, CommonWebError> read_pinned_list(const redis::Pool& redis, std::string_view key) {
  auto reply = redis.command("GET", key);
  // A missing key counts as an empty list, not as an error.
  if (reply) return std::move(*reply).text().value_or("");
  // Affects only the wording of the log line.
  bool was_refused = reply.error().kind == redis::RedisError::Kind::Refused;
  log_error("{}: {}", was_refused ? "Could not get redis result" : "Could not obtain redis", reply.error().display());
  return fail(reply.error());
}
