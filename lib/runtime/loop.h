#pragma once
// The inside of the event loop, for the runtime's own sources.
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
  boost::context::fiber self, loop;  // where the other side goes on
  char* stack = nullptr;             // its lowest usable byte
  void* exception_state[2] = {};     // the C++ runtime keeps caught exceptions by thread, not by stack
  bool woken = false, timed_out = false;
  uint64_t wait = 0;                      // counts waits, so that a late wake doesn't end a later one
  Deadline deadline = never;              // of the wait under way
  std::optional<Timers::iterator> timer;  // stays over many waits, and may be earlier than the deadline
};

// What a loop knows of a descriptor. The small numbers hold bits of Event.
struct Descriptor {
  Task* task = nullptr;  // waits for it
  uint32_t watch = 0;    // which one: the number may have belonged to another file before
  uint8_t wanted = 0;    // by the task
  uint8_t seen = 0;      // since the last wait of its Watch
  uint8_t is_final = 0;  // the other side has closed this direction, or all has failed: there is no more to wait for
  std::optional<Parker> on_peer_shutdown = {};
};

struct Loop::Inner {
  const uint64_t number = next_number();
  int epoll, wakeup;
  std::vector<Descriptor> descriptors;
  uint32_t watches = 0;  // begun so far
  Timers timers;
  std::vector<Task*> ready;
  size_t tasks = 0;
  Task* current = nullptr;

  std::mutex mutex;
  std::vector<std::function<void()>> posted;
  bool stopping = false;
  // Read and counted by the tasks, which are threads under the sanitizers.
  std::atomic<bool> abandoned = false;
  std::atomic<int> busy_threads = 0;  // that don't wait for anything

  static uint64_t next_number();
  void post(std::function<void()> work);
  void start(std::function<void()> work, TaskValues values);
  void resume(Task* task);
  void set_timer(Task* task, Deadline deadline);
  void remove_timer(Task* task);
  void fire_timers();
  bool suspend(Deadline deadline);  // by the current task; false: the deadline passed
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
extern thread_local Loop::Inner* loop_of_thread;  // only where the tasks are threads: see Loop::spawn
inline Task* this_task() { return this_loop ? this_loop->current : nullptr; }

}  // namespace runtime
