#pragma once
// Sends Redis commands over a pool of connections:  auto value = TRY(redis.command("GET", key)).text();
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

namespace redis {

struct RedisError {
  enum class Kind : uint8_t { Connection, PoolTimedOut, Refused };  // Refused: the server returned an error
  Kind kind = Kind::Refused;
  std::string message;
  std::string display() const { return message; }
};

struct Reply {
  enum class Kind : uint8_t { Nothing, Text, Integer, List } kind = Kind::Nothing;
  std::string string;
  int64_t integer = 0;
  std::vector<Reply> list;
  std::optional<std::string> text() && { return kind == Kind::Text ? std::optional(std::move(string)) : std::nullopt; }
};

struct Settings {
  std::string url;              // redis://[user:password@]host:port[/database]
  size_t max_connections = 32;  // for threads; all tasks of an event loop share one connection
  std::chrono::milliseconds acquire_timeout = std::chrono::seconds(5), command_timeout = std::chrono::seconds(5);
};

// A pool of connections. Copies share the same connections.
//
// A task must not send a command that blocks, such as BLPOP, because the commands of other tasks wait behind it on the
// same connection. After a timeout, commands fail at once, except for one per second, until the server responds again.
class Pool {
 public:
  explicit Pool(Settings settings);  // connects when first needed

  Result<Reply, RedisError> command(const std::vector<std::string_view>& words) const;
  template <class... W>
  Result<Reply, RedisError> command(const W&... words) const {
    return command(std::vector<std::string_view>{std::string_view(words)...});
  }
  // Sends several commands in one round trip, and returns the replies in the same order. All commands run, even if one
  // of them fails. In that case, returns the first error.
  Result<std::vector<Reply>, RedisError> pipeline(const std::vector<std::vector<std::string>>& commands) const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

}  // namespace redis
