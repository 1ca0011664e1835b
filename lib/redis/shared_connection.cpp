#include "lib/redis/shared_connection.h"

#include "lib/runtime/sharing.h"

namespace redis {

Result<std::vector<Reply>, RedisError> Line::exchange(std::string_view commands, size_t count) {
  Turn turn{{count}};
  bool is_first_unsent = unsent_.empty();
  unsent_ += commands;
  turns_.push_back(&turn);
  if (turns_.size() == 1) {
    if (auto ready = get_ready(); !ready) lose(ready.error());
    else send(), lead(turn);
  } else {
    if (is_first_unsent) runtime::yield();  // so that others can add theirs
    if (is_first_unsent && !turn.is_over) send();
    while (!turn.is_over && !turn.leads) turn.parker.park();
    if (!turn.is_over) lead(turn);
  }
  if (turn.lost) return fail(*std::move(turn.lost));
  return std::move(turn.answers).result();
}

Result<void, RedisError> Line::get_ready() {
  if (session_ && session_->answers(runtime::Clock::now() - idle_since_)) return {};
  session_ = nullptr;
  session_ = TRY(Session::connect(url_, runtime::after(settings_.acquire_timeout)));
  return {};
}

void Line::send() {
  if (std::exchange(is_sending_, true)) return;
  while (session_ && !unsent_.empty()) {
    auto sent = session_->send_without_waiting(unsent_);
    unsent_.erase(0, sent);
    // Rare, and the reading task waits for the descriptor already.
    if (sent == 0) runtime::sleep_for(std::chrono::milliseconds(1));
  }
  is_sending_ = false;
}

void Line::lead(const Turn& own) {
  auto deadline = runtime::after(settings_.command_timeout);
  for (;;) {
    auto going = hand_out_answers();
    if (going && own.is_over) break;
    if (going) going = session_->read_more(deadline);
    if (!going) return lose(going.error());
  }
  if (turns_.empty()) {
    idle_since_ = runtime::Clock::now();
  } else {
    turns_.front()->leads = true;
    turns_.front()->parker.unpark();
  }
}

Result<void, RedisError> Line::hand_out_answers() {
  while (!turns_.empty() && TRY(session_->take_answer(turns_.front()->answers))) {
    if (turns_.front()->answers.missing) continue;
    turns_.front()->finish();
    turns_.pop_front();
  }
  return {};
}

void Line::Turn::finish() {
  is_over = true;
  parker.unpark();
}

// Nobody can tell which commands the server has still carried out.
void Line::lose(const RedisError& error) {
  session_ = nullptr;
  unsent_.clear();
  for (Turn* turn : std::exchange(turns_, {})) {
    turn->lost = error;
    turn->finish();
  }
}

}  // namespace redis
