#pragma once
// The inside of the event loop, for the runtime's own sources.
#include <boost/context/fiber.hpp>
#include <map>

#include "lib/runtime/runtime.h"

namespace runtime {

struct Task {
  std::function<void()> work;
  TaskValues values;
  boost::context::fiber self, loop;    // where the other side goes on
  void* exception_state[2] = {};       // the C++ runtime keeps caught exceptions by thread, not by stack
  bool woken = false;
  uint64_t wait = 0;                   // counts waits, so that a late wake doesn't end a later one
};

struct Loop::Inner {
  int epoll, wakeup;
  std::vector<Task*> waiting;          // by descriptor
  std::multimap<Deadline, Task*> timers;
  std::vector<Task*> ready;
  size_t tasks = 0;
  Task* current = nullptr;

  std::mutex mutex;
  std::vector<std::function<void()>> posted;
  bool stopping = false;

  void post(std::function<void()> work);
  void start(std::function<void()> work, TaskValues values);
  void resume(Task* task);
  bool suspend(Deadline deadline);      // by the current task; false: the deadline passed
  void wake(Task* task);
  bool wait_for(int descriptor, Event event, Deadline deadline);
  void run();
  void run_posted();
  int until_next_timer() const;
};

extern thread_local Loop::Inner* this_loop;
inline Task* this_task() { return this_loop ? this_loop->current : nullptr; }

}  // namespace runtime
