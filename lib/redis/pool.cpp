/*
 * Chooses a connection for each command and limits how many callers wait for a silent server. Pool
 * encodes the words, and Shared::exchange asks may_ask, sends through ask and then updates
 * rests_until from the outcome. Tasks share one connection per event loop, while other threads
 * borrow a session for themselves. A lost connection is dropped so that a later command opens a
 * new one, but the failed command isn't repeated.
 */
#include "lib/pool/resource_pool.h"
#include "lib/redis/redis_url.h"
#include "lib/redis/shared_connection.h"
#include "lib/runtime/sharing.h"

namespace redis {

static constexpr auto rest = std::chrono::seconds(1);

// A refused command or a wait for a free session says nothing bad about the connection itself.
static bool is_lost(const Result<std::vector<Reply>, RedisError>& replies) {
  return !replies && replies.error().kind == RedisError::Kind::Connection;
}

struct Pool::Shared {
  Settings settings;
  Result<ServiceUrl> url;
  ResourcePool<Session> sessions;  // for threads
  std::mutex mutex;
  std::unordered_map<uint64_t, std::shared_ptr<SharedConnection>> connections;  // by event loop
  std::atomic<runtime::Deadline> rests_until = {};                              // the epoch while the server responds

  explicit Shared(Settings from)
      : settings(std::move(from)), url(parse_redis_url(settings.url)), sessions(settings.max_connections, 0) {}

  // Needs a valid url, which ask checks first. The lock covers only the map, not the exchange that
  // follows.
  std::shared_ptr<SharedConnection> connection_of(uint64_t loop) {
    std::lock_guard lock(mutex);
    auto& connection = connections[loop];
    if (!connection) connection = std::make_shared<SharedConnection>(*url, settings);
    return connection;
  }

  // Makes the event loop use a new connection from now on. Tasks that still wait for replies on the old one get them.
  void forget(uint64_t loop, const std::shared_ptr<SharedConnection>& connection) {
    std::lock_guard lock(mutex);
    // Another task may have replaced the lost connection already, and the new one must stay.
    if (connections[loop] == connection) connections[loop] = nullptr;
  }

  // Returns whether to send a command. While the server doesn't respond, only one per second is sent.
  bool may_ask() {
    auto now = runtime::Clock::now(), until = rests_until.load();
    // If several callers see that the pause is over, only the one whose exchange succeeds may
    // send. It moves the end of the pause by another second for the rest.
    return until == runtime::Deadline() || (now >= until && rests_until.compare_exchange_strong(until, now + rest));
  }

  Result<std::vector<Reply>, RedisError> exchange(std::string_view commands, size_t count) {
    if (!may_ask())
      return fail(RedisError{RedisError::Kind::Connection, "no Redis connection: the server doesn't respond"});
    auto start = runtime::Clock::now();
    auto replies = ask(commands, count);
    // A refusal also proves that the server responds. Of the other errors, only one that took at
    // least command_timeout starts a pause, so a connection that fails quickly can be replaced at
    // once.
    if (replies || replies.error().kind == RedisError::Kind::Refused) rests_until = runtime::Deadline();
    else if (runtime::Clock::now() - start >= settings.command_timeout) rests_until = runtime::after(rest);
    return replies;
  }

  Result<std::vector<Reply>, RedisError> ask(std::string_view commands, size_t count) {
    if (!url) return fail(RedisError{RedisError::Kind::Connection, url.error().message()});
    if (auto loop = runtime::loop_number()) {
      auto connection = connection_of(loop);
      auto replies = connection->exchange(commands, count);
      if (is_lost(replies)) forget(loop, connection);
      return replies;
    }
    // One deadline covers both the wait for a permit and the connecting.
    auto deadline = runtime::after(settings.acquire_timeout);
    std::unique_ptr<Session> session;
    auto permit = sessions.acquire(session, deadline);
    if (!permit)
      return fail(RedisError{RedisError::Kind::PoolTimedOut, "timed out while waiting for a Redis connection"});
    if (!session) session = TRY(Session::connect(*url, deadline));
    auto replies = session->exchange(commands, count, runtime::after(settings.command_timeout));
    sessions.release(std::move(session));
    if (is_lost(replies)) sessions.close_idle();  // they are connected to the same server
    return replies;
  }
};

Pool::Pool(Settings settings) : shared_(std::make_shared<Shared>(std::move(settings))) {}

Result<Reply, RedisError> Pool::command(const std::vector<std::string_view>& words) const {
  std::string command;
  encode(command, words);
  return std::move(TRY(shared_->exchange(command, 1)).front());
}

Result<std::vector<Reply>, RedisError> Pool::pipeline(const std::vector<std::vector<std::string>>& commands) const {
  // Returns without contacting the server, so success here doesn't show that it responds.
  if (commands.empty()) return {};
  std::string all;
  for (const auto& words : commands) encode(all, std::vector<std::string_view>(words.begin(), words.end()));
  return shared_->exchange(all, commands.size());
}

}  // namespace redis
