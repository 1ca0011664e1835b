#pragma once
// Redis commands over a pool of connections:  auto value = TRY(redis.command("GET", key)).text();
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
  enum class Kind : uint8_t { Connection, PoolTimedOut, Refused };  // Refused: the server's own error answer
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
  size_t max_connections = 32;  // for threads; the tasks of an event loop share one
  std::chrono::milliseconds acquire_timeout = std::chrono::seconds(5), command_timeout = std::chrono::seconds(5);
};

// A shared handle; copies use the same connections. No task may send a command that waits (BLPOP): others follow it.
// After a time-out commands fail at once, until one that is tried each second is answered.
class Pool {
 public:
  explicit Pool(Settings settings);  // connects when first needed

  Result<Reply, RedisError> command(const std::vector<std::string_view>& words) const;
  template <class... W>
  Result<Reply, RedisError> command(const W&... words) const {
    return command(std::vector<std::string_view>{std::string_view(words)...});
  }
  // Several commands in one round trip; the answers in their order. All of them run; the first refusal is the error.
  Result<std::vector<Reply>, RedisError> pipeline(const std::vector<std::vector<std::string>>& commands) const;

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

}  // namespace redis
