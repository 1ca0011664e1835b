#pragma once
// Lends connections to tasks and threads, no more than a number at a time. A quarter is kept for addresses that have
// none, and one address may have all the others while nobody else asks.
#include <deque>

#include "lib/runtime/fair_semaphore.h"

// A connection tells whether it is_reusable(), and whether it still answers(idle time) before it is lent again.
template <class Connection>
class Lender {
 public:
  Lender(size_t most, size_t always_kept)
      : places_({.for_all = most - most / 4, .beside = most / 4, .for_us = most}), always_kept_(always_kept) {}

  // The right to have a connection, and one that is open already, if there is any. Nothing: the deadline passed.
  std::optional<runtime::Places::Place> take(std::unique_ptr<Connection>& connection, runtime::Deadline deadline) {
    auto place = places_.borrow(deadline);
    if (!place) return std::nullopt;
    auto last = take_idle();
    if (last.connection && last.connection->answers(runtime::Clock::now() - last.since))
      connection = std::move(last.connection);
    return place;
  }

  // Before the place goes back, so that whoever gets that finds the connection.
  void give_back(std::unique_ptr<Connection> connection) {
    if (!connection->is_reusable()) return;
    std::unique_ptr<Connection> unwanted;  // closed after the lock is gone
    auto now = runtime::Clock::now();
    std::lock_guard lock(mutex_);
    idle_.push_back({std::move(connection), now});
    if (idle_.size() <= always_kept_ || now - idle_.front().since < longest_idle_time) return;
    unwanted = std::move(idle_.front().connection);
    idle_.pop_front();
  }

  void close_idle() {
    std::deque<Idle> unwanted;  // closed after the lock is gone
    std::lock_guard lock(mutex_);
    unwanted.swap(idle_);
  }

 private:
  static constexpr auto longest_idle_time = std::chrono::minutes(10);

  struct Idle {
    std::unique_ptr<Connection> connection;
    runtime::Clock::time_point since;
  };

  Idle take_idle() {
    std::lock_guard lock(mutex_);
    if (idle_.empty()) return {};
    Idle last = std::move(idle_.back());
    idle_.pop_back();
    return last;
  }

  runtime::Places places_;
  const size_t always_kept_;
  std::mutex mutex_;
  std::deque<Idle> idle_;  // the last used at the end
};
