#pragma once
// A connection to the server. Only this library's own sources include this.
#include <hiredis/hiredis.h>

#include "lib/redis/redis.h"
#include "lib/runtime/runtime.h"
#include "lib/url_utils/service_url.h"

namespace redis {

// The replies to a number of commands.
struct Answers {
  size_t missing;
  std::vector<Reply> replies = {};
  std::optional<RedisError> refused = {};  // the first error that the server returned

  void add(const redisReply& reply);
  Result<std::vector<Reply>, RedisError> result() &&;
};

class Session {
 public:
  static Result<std::unique_ptr<Session>, RedisError> connect(const ServiceUrl& url, runtime::Deadline deadline);
  ~Session();

  // Sends `count` commands that encode() has written, and reads the replies.
  Result<std::vector<Reply>, RedisError> exchange(std::string_view commands, size_t count, runtime::Deadline deadline);

  // The next three functions allow one task to read while others send.

  // Sends what the socket accepts at once, and returns the number of bytes. If the connection is lost, returns the size
  // of all bytes, and the next read fails.
  size_t send_without_waiting(std::string_view bytes);
  // Adds the next reply to `answers`. Returns false if it has not been received completely.
  Result<bool, RedisError> take_answer(Answers& answers);
  Result<void, RedisError> read_more(runtime::Deadline deadline);

  bool is_reusable() const { return !broken_; }
  // Returns whether the connection still works. Pings the server only if the connection has been idle for long.
  bool is_alive(runtime::Clock::duration idle_time);

 private:
  explicit Session(int socket) : socket_(socket), reader_(redisReaderCreate()) {}
  Result<void, RedisError> sign_in(const ServiceUrl& url, runtime::Deadline deadline);
  Result<void, RedisError> send(std::string_view bytes, runtime::Deadline deadline);

  int socket_;
  redisReader* reader_;
  bool broken_ = false;
};

// Appends a command in the format of the Redis protocol.
void encode(std::string& into, std::span<const std::string_view> words);

}  // namespace redis
