#pragma once
// Reads texts that workers and staff store in Redis.
#include "lib/redis/redis.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Returns a worker's description of its progress, or nullopt if there is none. Fails only if Redis can't be reached;
// other errors are only logged, because responses can do without this text. `out_of_reach` begins the log line for
// that failure.
Result<std::optional<std::string>, CommonWebError> read_extra_status(const redis::Pool& redis, const std::string& key,
                                                                     std::string_view out_of_reach = "redis error");

// Returns a list of tokens that staff maintain. The tokens are separated by commas.
Result<std::string, CommonWebError> read_pinned_list(const redis::Pool& redis, std::string_view key);
template <AnyToken T>
Result<std::vector<T>, CommonWebError> read_pinned_tokens(const redis::Pool& redis, std::string_view key) {
  auto list = TRY(read_pinned_list(redis, key));
  std::vector<T> tokens;
  for (auto token : comma_separated(list)) tokens.push_back(T::new_from_str(token));
  return tokens;
}
