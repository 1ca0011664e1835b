#pragma once
// Asks the loops of a process to end. They look at the flag between steps and spend their pauses with it.
#include <memory>

#include "lib/runtime/runtime.h"

// A shared handle. Once set, it stays so.
class StopFlag {
 public:
  StopFlag();
  bool is_set() const;
  void set() const;  // also from a signal handler

  // Ends early when the flag is set. Any number of threads may wait, but only one task of an event loop.
  void pause(runtime::Clock::duration duration) const { wait_until(runtime::after(duration)); }
  void wait() const { wait_until(runtime::never); }

 private:
  void wait_until(runtime::Deadline deadline) const;
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

// From now on SIGINT, SIGTERM and SIGQUIT set the flag instead of ending the process. The flag is the last one given.
void set_on_stop_signals(const StopFlag& flag);
// "SIGTERM", or empty while none has come.
std::string_view received_stop_signal();
