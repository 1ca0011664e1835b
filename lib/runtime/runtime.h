#pragma once
// Code here is plain and synchronous: it reads top to bottom and waits where it waits. On the threads of an event loop
// each task has a small stack of its own, and a wait lets other tasks run; on any other thread the same calls block.
// A task stays on its thread. Never hold a mutex across a wait.
#include <chrono>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace logging {
class Quota;
}

namespace runtime {

using Clock = std::chrono::steady_clock;
using Deadline = Clock::time_point;
inline constexpr Deadline never = Deadline::max();
inline Deadline after(Clock::duration duration) { return Clock::now() + duration; }

enum class Event : uint8_t { Readable = 1, Writable = 2, Either = 3 };

// Waits until the descriptor is ready (or has failed, which the next read or write tells). False: the deadline passed.
// It may return early; callers use non-blocking descriptors and try again. One task a descriptor at a time.
bool wait_for(int descriptor, Event event, Deadline deadline = never);

// For one descriptor that is waited for again and again, such as a client's: no system call a wait. It tells changes
// only, so wait after a read or write that got less than it asked for. The descriptor is closed after it, by the same
// task.
class Watch {
 public:
  explicit Watch(int descriptor);
  bool wait_for(Event event, Deadline deadline = never);

 private:
  int descriptor_;
};

void sleep_until(Deadline deadline);
inline void sleep_for(Clock::duration duration) { sleep_until(after(duration)); }

// Gives back the memory of the current task's stack that deeper calls have used: for those who will wait long.
void release_unused_stack();

// One task or thread parks, any other wakes it. A wake that comes first is not lost.
class Parker {
 public:
  Parker();
  bool park(Deadline deadline = never);  // false: the deadline passed
  void unpark();

 private:
  struct State;
  std::shared_ptr<State> state_;
};

// Who has asked for the work under way, for fair shares among all: see fair_semaphore.h. Anybody can have many
// accounts, but not many addresses, so a user only divides the share of the address.
struct Caller {
  std::string address;  // empty: nobody but ourselves
  std::string user;     // empty: whoever isn't signed in there
  bool operator==(const Caller&) const = default;
};

// What belongs to the work under way and travels with it, across waits and into offload().
struct TaskValues {
  std::string trace_id;
  Caller caller;
  std::shared_ptr<logging::Quota> log_quota = {};  // see lib/log/quota_scope.h
};
TaskValues& task_values();

// What keeps a thread busy, by the time that it takes: one kind never waits for another.
enum class Effort : uint8_t {
  Short,      // some milliseconds: files, look-ups, small texts
  Password,   // hashing one
  Long,       // more, such as going through all of a large file
  HasPermit,  // of any kind, but the caller holds the permit for it already: see offload_unless_disconnected()
};

// Runs what computes or blocks for more than about a millisecond on a thread of its own pool, so that the event loop
// stays free. Libraries that hash or compress call it themselves. What takes a stranger's file apart goes to
// lib/decoders, unless it costs no more than reading that file.
void offload_work(Effort effort, const std::function<void()>& work);
template <class Work>
auto offload(Effort effort, Work&& work) {
  using Value = decltype(work());
  std::exception_ptr exception;
  auto guarded = [&](auto&& step) {
    offload_work(effort, [&] {
      try {
        step();
      } catch (...) { exception = std::current_exception(); }
    });
    if (exception) std::rethrow_exception(exception);
  };
  if constexpr (std::is_void_v<Value>) {
    guarded(work);
  } else {
    std::optional<Value> value;
    guarded([&] { value.emplace(work()); });
    return std::move(*value);
  }
}
template <class Work>
auto offload(Work&& work) {
  return offload(Effort::Short, std::forward<Work>(work));
}

// A new task beside this one: on the same event loop, or on a thread of its own where there is none.
void spawn(std::function<void()> task);

// An event loop; run() serves it on the calling thread until stop() and the last task's end.
class Loop {
 public:
  Loop();
  ~Loop();
  void run();
  void stop();                             // from any thread
  void spawn(std::function<void()> task);  // from any thread
  // From any thread: wait_for returns early in every task, which can then look at what has changed.
  void interrupt_waits();
  // From any thread: run() returns although tasks are left. They never go on, and the loop must outlive whatever may
  // still want to wake them.
  void abandon();

  struct Inner;

 private:
  std::unique_ptr<Inner> inner_;
};

}  // namespace runtime
