#pragma once
#include "lib/jobs_common/stop_flag.h"
#include "tools/servers/chime_server/audio_player/mixer.h"
#include "tools/servers/chime_server/audio_player/status.h"

// A reminder that becomes more urgent. Each stage after the first adds a voice, and may shorten the pauses of all
// voices.
struct LoopSpec {
  std::string name;
  std::vector<std::string> sounds;                 // one per voice, reused if there are too few
  std::array<uint64_t, 4> gap_schedule_millis;     // the pause after each play
  std::array<uint64_t, 4> jitter_schedule_millis;  // the largest random change of a pause
  std::array<uint64_t, 3> escalate_waits_secs;     // the time from the start until stages 1 to 3
};

// Plays a loop as long as this object exists, and reports it in the status. The loop must have at least one sound.
class LoopController {
 public:
  LoopController(Mixer& mixer, LoopSpec spec, InternalStatus& status);
  ~LoopController();

 private:
  void run_loop_supervisor();
  bool wait_for_stage(size_t stage) const;
  void enter_stage(size_t stage);
  void show_stage(size_t stage);
  void run_loop_iterator(const std::string& file) const;
  bool sleep_with_stop(uint64_t millis) const;

  Mixer& mixer_;
  const LoopSpec spec_;
  InternalStatus& status_;
  const InternalStatus::Clock::time_point started_ = InternalStatus::Clock::now();
  StopFlag stop_flag_;
  std::atomic<size_t> stage_ = 0;
  std::vector<std::jthread> voices_;  // only the supervisor uses these until it has ended
  std::jthread supervisor_;
};

// Returns a random number from base - jitter to base + jitter, limited to the range of the type.
uint64_t jittered(uint64_t base, uint64_t jitter);
