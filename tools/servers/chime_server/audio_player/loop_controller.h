#pragma once
#include "lib/jobs_common/stop_flag.h"
#include "tools/servers/chime_server/audio_player/mixer.h"
#include "tools/servers/chime_server/audio_player/status.h"

// A reminder that grows more urgent: each stage after the first adds a voice, and may shorten the pauses of all.
struct LoopSpec {
  std::string name;
  std::vector<std::string> sounds;                 // one for each voice, used again when there are too few
  std::array<uint64_t, 4> gap_schedule_millis;     // the pause after each play
  std::array<uint64_t, 4> jitter_schedule_millis;  // how far chance may change a pause
  std::array<uint64_t, 3> escalate_waits_secs;     // from the start until stages 1 to 3
};

// The loop sounds as long as this lives, and the status shows it. There must be a sound.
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
  std::vector<std::jthread> voices_;  // the supervisor's, until it has ended
  std::jthread supervisor_;
};

// Anything from base - jitter to base + jitter, as far as the type reaches.
uint64_t jittered(uint64_t base, uint64_t jitter);
