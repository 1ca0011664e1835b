#pragma once
// Tells the loops of a process to stop. They check the flag between their steps, and use it to wait.
#include <memory>

#include "lib/runtime/runtime.h"

// A shared handle: setting one copy sets all. The flag can't be reset.
class StopFlag {
 public:
  StopFlag();
  bool is_set() const;
  void set() const;  // may be called from a signal handler

  // Waits, but returns early if the flag is set. Any number of threads may wait at once, but only one task per event
  // loop.
  void pause(runtime::Clock::duration duration) const { wait_until(runtime::after(duration)); }
  void wait() const { wait_until(runtime::never); }

 private:
  void wait_until(runtime::Deadline deadline) const;
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

// Makes SIGINT, SIGTERM and SIGQUIT set the flag instead of ending the process. If this is called again, they only set
// the new flag.
void set_on_stop_signals(const StopFlag& flag);
// Returns the last of these signals, such as "SIGTERM", or an empty text if there was none.
std::string_view received_stop_signal();
