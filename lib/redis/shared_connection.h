#pragma once
// The connection that all tasks of an event loop share. The commands of several tasks are sent together, and one read
// receives the replies for many tasks. Under load, that saves most of the system calls. Only this library's own sources
// include this.
#include <deque>

#include "lib/redis/session.h"

namespace redis {

class SharedConnection {
 public:
  SharedConnection(const ServiceUrl& url, const Settings& settings) : url_(url), settings_(settings) {}
  Result<std::vector<Reply>, RedisError> exchange(std::string_view commands, size_t count);

 private:
  // A task that waits for its replies, or until it is its turn to read the replies for all tasks.
  struct PendingExchange {
    Answers answers;
    std::optional<RedisError> lost = {};
    bool is_over = false, reads_for_all = false;
    runtime::Parker parker = {};
    void finish();
  };

  Result<void, RedisError> ensure_connected();
  void send();
  void read_for_all(const PendingExchange& own);
  Result<void, RedisError> deliver_answers();
  void fail_all(const RedisError& error);

  const ServiceUrl& url_;
  const Settings& settings_;
  std::unique_ptr<Session> session_;
  runtime::Clock::time_point idle_since_;
  std::string unsent_;
  bool is_sending_ = false;
  std::deque<PendingExchange*> pending_;  // in the order of their commands; the first one reads for all
};

}  // namespace redis
