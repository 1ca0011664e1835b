#pragma once
// The implementation of the event loop. Only the runtime's own sources include this.
#include <sys/epoll.h>

#include <boost/context/fiber.hpp>
#include <map>

#include "lib/runtime/client.h"

namespace runtime {

struct Task;
using Timers = std::multimap<Deadline, Task*>;

struct Task {
  std::function<void()> work;
  TaskValues values;
  ClientContext context;
  boost::context::fiber self, loop;  // where the task and the loop continue
  char* stack = nullptr;             // the lowest usable byte of its stack
  void* exception_state[2] = {};     // the C++ runtime keeps caught exceptions per thread, not per stack
  bool woken = false, timed_out = false;
  uint64_t wait = 0;                      // counts the waits, so that a late wake-up doesn't end a later one
  Deadline deadline = never;              // of the current wait
  std::optional<Timers::iterator> timer;  // is kept across waits, and may fire before the deadline
};

// The state of a descriptor. The uint8_t members are sets of Event bits.
struct Descriptor {
  Task* task = nullptr;  // that waits for the descriptor
  uint32_t watch = 0;    // tells its events from those of a closed file that had the same number
  uint8_t wanted = 0;    // what the task waits for
  uint8_t seen = 0;      // since the last wait of its Watch
  uint8_t is_final = 0;  // always ready, because the peer has closed this direction or the connection has failed
  std::optional<Parker> on_peer_shutdown = {};
};

struct Loop::Inner {
  const uint64_t number = next_number();
  int epoll, wakeup;
  std::vector<Descriptor> descriptors;
  uint32_t watches = 0;  // the last value of Descriptor::watch
  Timers timers;
  std::vector<Task*> ready;
  size_t tasks = 0;
  Task* current = nullptr;

  std::mutex mutex;
  std::vector<std::function<void()>> posted;
  bool stopping = false;
  // These are atomic because with sanitizers, the tasks that use them are threads.
  std::atomic<bool> abandoned = false;
  std::atomic<int> busy_threads = 0;  // that are not waiting

  static uint64_t next_number();
  void post(std::function<void()> work);
  void start(std::function<void()> work, TaskValues values);
  void resume(Task* task);
  void set_timer(Task* task, Deadline deadline);
  void remove_timer(Task* task);
  void fire_timers();
  bool suspend(Deadline deadline);  // suspends the current task; returns false if the deadline passed
  void yield();
  void wake(Task* task);
  Descriptor& at(int descriptor);
  epoll_event begin_watch(int descriptor, uint32_t events);
  void note(const epoll_event& event);
  bool wait_for(int descriptor, Event event, Deadline deadline);
  bool wait_for_watched(int descriptor, Event event, Deadline deadline);
  void run();
  void run_posted();
  int until_next_timer() const;
};

extern thread_local Loop::Inner* this_loop;
extern thread_local Loop::Inner* loop_of_thread;  // set only with sanitizers, where tasks are threads: see Loop::spawn
inline Task* this_task() { return this_loop ? this_loop->current : nullptr; }

}  // namespace runtime
