/*
 * Runs a loop with a supervisor thread and one more thread for each stage reached. The supervisor
 * starts the first voice at once, then waits for each later stage and adds a voice. The voices
 * read the current stage from an atomic, so all of them take over its pause. Every wait goes
 * through the stop flag, which lets the destructor end the threads without waiting for a pause to
 * run out.
 */
#include "tools/servers/chime_server/audio_player/loop_controller.h"

#include "lib/random/random.h"
#include "tools/servers/chime_server/audio_player/named_thread.h"

// Practically forever, but short enough to be added to the current time without an overflow.
static constexpr uint64_t longest_wait_secs = 100ull * 365 * 24 * 60 * 60;

uint64_t jittered(uint64_t base, uint64_t jitter) {
  // Keeps 2 * jitter + 1 from overflowing. A draw equal to the jitter means no change: for 7 and a
  // jitter of 2, draws from 0 to 4 give 5 to 9.
  jitter = std::min<uint64_t>(jitter, (1ull << 62) - 1);
  uint64_t drawn = random_below(2 * jitter + 1);
  if (drawn < jitter) return base - std::min(base, jitter - drawn);
  return base + std::min(UINT64_MAX - base, drawn - jitter);
}

LoopController::LoopController(Mixer& mixer, LoopSpec spec, InternalStatus& status)
    : mixer_(mixer), spec_(std::move(spec)), status_(status) {
  show_stage(0);
  supervisor_ = start_named_thread("chime-loop-supervisor", "audio loop supervisor panicked while shutting down",
                                   [this] { run_loop_supervisor(); });
}

LoopController::~LoopController() {
  stop_flag_.set();
  // Must come before the voices are cleared, since the supervisor may still be adding one.
  // Clearing joins their threads. The status is reset last, so that no stage can overwrite it.
  supervisor_.join();
  voices_.clear();
  status_.set({});
}

void LoopController::run_loop_supervisor() {
  try {
    enter_stage(0);
    for (size_t stage = 1; stage < spec_.gap_schedule_millis.size() && wait_for_stage(stage); ++stage)
      enter_stage(stage);
  } catch (...) {
    // Reached, for example, if a voice's thread can't be started. The voices already running stop
    // too, and the exception goes on to be logged.
    stop_flag_.set();
    status_.set({});
    throw;
  }
}

// Waits until this stage should start, or not at all if it was due before the previous one. Returns false if the loop
// should stop.
bool LoopController::wait_for_stage(size_t stage) const {
  // The waits count from the start, so the difference is what remains: 15, 30, 45 gives 15 seconds
  // each time, and 10, 5 gives 10 and then 0.
  uint64_t until = spec_.escalate_waits_secs[stage - 1], since = stage == 1 ? 0 : spec_.escalate_waits_secs[stage - 2];
  uint64_t seconds = std::min(until - std::min(until, since), longest_wait_secs);
  return sleep_with_stop(jittered(seconds * 1000, spec_.jitter_schedule_millis[stage]));
}

void LoopController::enter_stage(size_t stage) {
  const auto &gaps = spec_.gap_schedule_millis, &jitters = spec_.jitter_schedule_millis;
  size_t before = stage_.exchange(stage);
  if (gaps[stage] != gaps[before] || jitters[stage] != jitters[before])
    log_info("escalation stage {}: gap now {}ms +/- {}ms", stage, gaps[stage], jitters[stage]);

  // With three sounds, stage 3 uses the first again. The thread keeps a reference into spec_,
  // which outlives it.
  const auto& file = spec_.sounds[stage % spec_.sounds.size()];
  log_info("loop voice {} starting: {}", stage + 1, file);
  voices_.push_back(start_named_thread(fmt::format("chime-loop-{}", stage + 1), "audio loop iterator panicked",
                                       [this, &file] { run_loop_iterator(file); }));
  show_stage(stage);
}

void LoopController::show_stage(size_t stage) {
  status_.set({.loop_playing = true,
               .loop_name = spec_.name,
               .voices_active = uint32_t(stage + 1),
               .current_stage = uint32_t(stage),
               .current_gap_millis = spec_.gap_schedule_millis[stage],
               .current_jitter_millis = spec_.jitter_schedule_millis[stage],
               .loop_pool_size = uint32_t(spec_.sounds.size())},
              started_);
}

void LoopController::run_loop_iterator(const std::string& file) const {
  constexpr uint64_t millis_between_looks = 50;
  auto sound = decode_sound(file);
  if (!sound) return log_warn("loop iterator: failed to enqueue {}: {}", file, sound.error().message());

  Voice voice(mixer_);
  while (!stop_flag_.is_set()) {
    voice.append(*sound);
    while (sleep_with_stop(millis_between_looks) && voice.is_playing()) continue;
    // Read after the sound has ended, so a stage reached meanwhile counts. A pause that has begun
    // keeps its length.
    size_t stage = stage_;
    sleep_with_stop(jittered(spec_.gap_schedule_millis[stage], spec_.jitter_schedule_millis[stage]));
  }
}

// Returns false if the loop should stop.
bool LoopController::sleep_with_stop(uint64_t millis) const {
  stop_flag_.pause(std::chrono::milliseconds(std::min(millis, longest_wait_secs * 1000)));
  return !stop_flag_.is_set();
}
