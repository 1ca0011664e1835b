#include "lib/jobs_common/stop_flag.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <csignal>

struct StopFlag::Shared {
  std::atomic<bool> is_set = false;
  // Becomes readable when the flag is set. It is never read, so it wakes all threads, even those that begin to wait
  // later.
  int event = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  ~Shared() { close(event); }
};

StopFlag::StopFlag() : shared_(std::make_shared<Shared>()) {}

bool StopFlag::is_set() const { return shared_->is_set; }

void StopFlag::set() const {
  uint64_t one = 1;
  shared_->is_set = true;
  [[maybe_unused]] auto written = write(shared_->event, &one, sizeof one);
}

void StopFlag::wait_until(runtime::Deadline deadline) const {
  while (!is_set() && runtime::Clock::now() < deadline)
    runtime::wait_for(shared_->event, runtime::Event::Readable, deadline);
}

static StopFlag* flag_of_signals = nullptr;  // never destroyed: a signal may come at any time
static std::atomic<int> last_signal = 0;

void set_on_stop_signals(const StopFlag& flag) {
  flag_of_signals = new StopFlag(flag);
  struct sigaction action{};
  action.sa_flags = SA_RESTART;
  action.sa_handler = [](int number) {
    last_signal = number;
    flag_of_signals->set();
  };
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) sigaction(number, &action, nullptr);
}

std::string_view received_stop_signal() {
  switch (last_signal) {
    case SIGINT: return "SIGINT";
    case SIGTERM: return "SIGTERM";
    case SIGQUIT: return "SIGQUIT";
    default: return "";
  }
}
