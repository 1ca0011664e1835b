#pragma once
// Texts that workers and staff leave in Redis for the server to read.
#include "lib/redis/redis.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// What a worker says about its progress. A reply can do without it, so only a Redis that is out of reach is an error.
Result<std::optional<std::string>, CommonWebError> read_extra_status(const redis::Pool& redis, const std::string& key,
                                                                     std::string_view out_of_reach = "redis error");

// Staff keep such lists: tokens joined by commas.
Result<std::string, CommonWebError> read_pinned_list(const redis::Pool& redis, std::string_view key);
template <AnyToken T>
Result<std::vector<T>, CommonWebError> read_pinned_tokens(const redis::Pool& redis, std::string_view key) {
  auto list = TRY(read_pinned_list(redis, key));
  std::vector<T> tokens;
  for (auto token : comma_separated(list)) tokens.push_back(T::new_from_str(token));
  return tokens;
}
