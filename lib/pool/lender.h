#pragma once
// Lends connections to tasks and threads, no more than a number at a time, in the order in which they ask.
#include <deque>

#include "lib/runtime/runtime.h"

// A connection tells whether it is_reusable(), and whether it still answers(idle time) before it is lent again.
template <class Connection>
class Lender {
 public:
  Lender(size_t most, size_t always_kept) : most_(most), always_kept_(always_kept) {}

  // False: the deadline passed. True with no connection: the right to open one. Either goes back with give_back.
  bool take(std::unique_ptr<Connection>& connection, runtime::Deadline deadline) {
    auto idle_since = runtime::Clock::now();
    if (!take_turn(connection, idle_since, deadline)) return false;
    if (connection && !connection->answers(runtime::Clock::now() - idle_since)) connection.reset();
    return true;
  }

  void give_back(std::unique_ptr<Connection> connection) {
    std::unique_ptr<Connection> unwanted;  // closed after the lock is gone
    if (connection && !connection->is_reusable()) unwanted = std::move(connection);
    std::lock_guard lock(mutex_);
    if (!queue_.empty()) {
      Turn& turn = *queue_.front();
      queue_.pop_front();
      turn.connection = std::move(connection);
      turn.has_come = true;
      turn.parker.unpark();
    } else if (!connection) {
      --open_;
    } else {
      auto now = runtime::Clock::now();
      idle_.push_back({std::move(connection), now});
      if (open_ <= always_kept_ || now - idle_.front().since < longest_idle_time) return;
      unwanted = std::move(idle_.front().connection);
      idle_.pop_front();
      --open_;
    }
  }

  void close_idle() {
    std::deque<Idle> unwanted;  // closed after the lock is gone
    std::lock_guard lock(mutex_);
    unwanted.swap(idle_);
    open_ -= unwanted.size();
  }

 private:
  static constexpr auto longest_idle_time = std::chrono::minutes(10);

  struct Idle {
    std::unique_ptr<Connection> connection;
    runtime::Clock::time_point since;
  };
  struct Turn {
    runtime::Parker parker;
    std::unique_ptr<Connection> connection;
    bool has_come = false;
  };

  bool take_turn(std::unique_ptr<Connection>& connection, runtime::Clock::time_point& idle_since,
                 runtime::Deadline deadline) {
    std::unique_lock lock(mutex_);
    if (!idle_.empty()) {
      connection = std::move(idle_.back().connection);
      idle_since = idle_.back().since;
      idle_.pop_back();
      return true;
    }
    if (open_ < most_) {
      ++open_;
      return true;
    }
    Turn turn;
    queue_.push_back(&turn);
    lock.unlock();
    turn.parker.park(deadline);
    lock.lock();
    if (!turn.has_come) std::erase(queue_, &turn);
    connection = std::move(turn.connection);
    return turn.has_come;
  }

  const size_t most_, always_kept_;
  std::mutex mutex_;
  std::deque<Idle> idle_;  // the last used at the end; empty while anybody waits
  size_t open_ = 0;        // lent, idle and being opened
  std::deque<Turn*> queue_;
};
