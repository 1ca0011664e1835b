/*
 * Lets many tasks use one connection while a single task reads for all. An exchange appends its
 * commands to unsent_ and itself to pending_ without a pause in between, so the order alone tells
 * whose replies come next. The front of the queue reads until its own replies are complete, then
 * passes the role to the new front. An error while connecting or reading drops the session and
 * fails whatever is still queued.
 */
#include "lib/redis/shared_connection.h"

#include "lib/runtime/sharing.h"

namespace redis {

Result<std::vector<Reply>, RedisError> SharedConnection::exchange(std::string_view commands, size_t count) {
  // Lives on this task's stack while pending_ points to it, so the function must not return before
  // is_over is set.
  PendingExchange pending{{count}};
  bool is_first_unsent = unsent_.empty();
  unsent_ += commands;
  pending_.push_back(&pending);
  if (pending_.size() == 1) {
    if (auto ready = ensure_connected(); !ready) fail_all(ready.error());
    else send(), read_for_all(pending);
  } else {
    if (is_first_unsent) runtime::yield();  // so that other tasks can add their commands
    if (is_first_unsent && !pending.is_over) send();
    while (!pending.is_over && !pending.reads_for_all) pending.parker.park();
    if (!pending.is_over) read_for_all(pending);
  }
  if (pending.lost) return fail(*std::move(pending.lost));
  return std::move(pending.answers).result();
}

Result<void, RedisError> SharedConnection::ensure_connected() {
  if (session_ && session_->is_alive(runtime::Clock::now() - idle_since_)) return {};
  session_ = nullptr;
  session_ = TRY(Session::connect(url_, runtime::after(settings_.acquire_timeout)));
  return {};
}

void SharedConnection::send() {
  if (std::exchange(is_sending_, true)) return;
  // fail_all() can drop the session during the sleep, so it is checked in each round. Commands
  // added meanwhile go out in this loop too.
  while (session_ && !unsent_.empty()) {
    auto sent = session_->send_without_waiting(unsent_);
    unsent_.erase(0, sent);
    // Can't wait for the descriptor, because the reading task already does. This is rare.
    if (sent == 0) runtime::sleep_for(std::chrono::milliseconds(1));
  }
  is_sending_ = false;
}

void SharedConnection::read_for_all(const PendingExchange& own) {
  auto deadline = runtime::after(settings_.command_timeout);
  for (;;) {
    // An earlier reader may have received these replies already, and waiting at the socket for
    // them could last until the deadline.
    auto going = deliver_answers();
    if (going && own.is_over) break;
    if (going) going = session_->read_more(deadline);
    if (!going) return fail_all(going.error());
  }
  if (pending_.empty()) {
    idle_since_ = runtime::Clock::now();
  } else {
    pending_.front()->reads_for_all = true;
    pending_.front()->parker.unpark();
  }
}

Result<void, RedisError> SharedConnection::deliver_answers() {
  while (!pending_.empty() && TRY(session_->take_answer(pending_.front()->answers))) {
    if (pending_.front()->answers.missing) continue;
    pending_.front()->finish();
    pending_.pop_front();
  }
  return {};
}

void SharedConnection::PendingExchange::finish() {
  is_over = true;
  parker.unpark();
}

// Fails all pending exchanges, because it is unknown which of their commands the server has still executed.
void SharedConnection::fail_all(const RedisError& error) {
  session_ = nullptr;
  unsent_.clear();
  for (PendingExchange* pending : std::exchange(pending_, {})) {
    pending->lost = error;
    pending->finish();
  }
}

}  // namespace redis
