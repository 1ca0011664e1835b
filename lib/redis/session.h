#pragma once
// One connection to the server, for this library's own sources.
#include <hiredis/hiredis.h>

#include "lib/redis/redis.h"
#include "lib/runtime/runtime.h"
#include "lib/url_utils/service_url.h"

namespace redis {

// What came back for a number of commands.
struct Answers {
  size_t missing;
  std::vector<Reply> replies = {};
  std::optional<RedisError> refused = {};  // the first refusal

  void add(const redisReply& reply);
  Result<std::vector<Reply>, RedisError> result() &&;
};

class Session {
 public:
  static Result<std::unique_ptr<Session>, RedisError> connect(const ServiceUrl& url, runtime::Deadline deadline);
  ~Session();

  // Sends commands that encode() has written, and reads as many answers.
  Result<std::vector<Reply>, RedisError> exchange(std::string_view commands, size_t count, runtime::Deadline deadline);

  // For those who read while others send. What can't be sent because the connection is lost shows at the next read.
  size_t send_without_waiting(std::string_view bytes);
  // Adds the next answer that has been read already; false: there is none.
  Result<bool, RedisError> take_answer(Answers& answers);
  Result<void, RedisError> read_more(runtime::Deadline deadline);

  bool is_reusable() const { return !broken_; }
  // Whether the server still holds its end.
  bool is_alive(runtime::Clock::duration idle_time);

 private:
  explicit Session(int socket) : socket_(socket), reader_(redisReaderCreate()) {}
  Result<void, RedisError> sign_in(const ServiceUrl& url, runtime::Deadline deadline);
  Result<void, RedisError> send(std::string_view bytes, runtime::Deadline deadline);

  int socket_;
  redisReader* reader_;
  bool broken_ = false;
};

// Appends a command in the form in which the server reads it.
void encode(std::string& into, std::span<const std::string_view> words);

}  // namespace redis
