#pragma once
// Tasks, and the functions with which they wait. Code that uses them is plain and synchronous: it reads from top to
// bottom.
//
// On an event-loop thread, each task has its own small stack, and other tasks run while it waits. On any other thread,
// the same calls block. A task always stays on its thread. Never hold a mutex while waiting.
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

// Waits until the descriptor is ready, or has failed (the next read or write then returns the error). Returns false if
// the deadline passed. It may return early, so use non-blocking descriptors and try again. Only one task at a time may
// wait for a descriptor.
bool wait_for(int descriptor, Event event, Deadline deadline = never);

// A descriptor that a task waits for many times, such as a client's socket. This saves a system call per wait. It is
// edge-triggered, so wait only after a read or write that transferred less than requested. The same task must close the
// descriptor, after the last wait.
class Watch {
 public:
  explicit Watch(int descriptor);
  bool wait_for(Event event, Deadline deadline = never);

 private:
  int descriptor_;
};

void sleep_until(Deadline deadline);
inline void sleep_for(Clock::duration duration) { sleep_until(after(duration)); }

// Frees the part of the current task's stack that only earlier, deeper calls have used. Call this before a long wait.
void release_unused_stack();

// Lets one task or thread wait until another one wakes it. If unpark() comes first, the next park() returns at once.
class Parker {
 public:
  Parker();
  bool park(Deadline deadline = never);  // returns false if the deadline passed
  void unpark();

 private:
  struct State;
  std::shared_ptr<State> state_;
};

// The client that the current task works for. Resources are shared fairly among the addresses, and then among the users
// of each address (see fair_semaphore.h), because anyone can create many accounts, but can hardly get many addresses.
struct Caller {
  std::string address;  // empty if the work is our own
  std::string user;     // empty if the caller is anonymous
  bool operator==(const Caller&) const = default;
};

// Values that belong to the current task. offload() and spawn() pass them on.
struct TaskValues {
  std::string trace_id;
  Caller caller;
  std::shared_ptr<logging::Quota> log_quota = {};  // see lib/log/quota_scope.h
};
TaskValues& task_values();

// The kinds of offloaded work, by how long they keep a thread busy. Work of one kind never waits for another kind.
enum class Effort : uint8_t {
  Short,      // a few milliseconds: file access, lookups, small texts
  Password,   // hashing a password
  Long,       // longer, such as reading all of a large file
  HasPermit,  // any of these, if the caller already holds the permit: see offload_unless_disconnected()
};

// Runs work that computes or blocks for more than about a millisecond on another thread, and waits for it, so that the
// event loop stays free. Libraries that hash or compress call this themselves. Parse untrusted files with lib/decoders
// instead, unless that costs no more than reading them.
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

// Starts a new task on the current event loop, or on its own thread if the caller isn't on one.
void spawn(std::function<void()> task);

// An event loop. run() runs its tasks on the calling thread until stop() was called and the last task has ended.
class Loop {
 public:
  Loop();
  ~Loop();
  void run();
  void stop();                             // from any thread
  void spawn(std::function<void()> task);  // from any thread
  // Makes wait_for() return early in every task, so that the tasks can check what has changed. May be called from any
  // thread.
  void interrupt_waits();
  // Makes run() return even though tasks remain. These never continue, and the loop must outlive everything that may
  // still try to wake them. May be called from any thread.
  void abandon();

  struct Inner;

 private:
  std::unique_ptr<Inner> inner_;
};

}  // namespace runtime
