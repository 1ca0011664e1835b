/*
 * Counts the failure first, then looks up the new length of the run in a table to choose a pause.
 */
#include "service/job/deprecated/speech_synth_job/job_steps/slow_down.h"

#include "lib/log/log.h"

using namespace std::chrono_literals;

struct SlowDown {
  uint64_t beyond_failures;  // in a row
  std::chrono::seconds pause;
};
// Must stay sorted from the largest limit down, because the first one exceeded wins: 6 failures
// pause 5 s, 51 pause 60 s.
static constexpr SlowDown slow_downs[] = {{100, 180s}, {50, 60s}, {20, 30s}, {10, 10s}, {5, 5s}};

void record_failure_and_maybe_slow_down(const JobStats& job_stats, const StopFlag& stop_flag) {
  auto stats = job_stats.increment_failure_count();
  for (auto [beyond_failures, pause] : slow_downs) {
    if (stats.consecutive_failure_count <= beyond_failures) continue;
    log_info("Slowing down {} seconds due to significant repeated failures: {}", pause.count(), debug(stats));
    return stop_flag.pause(pause);
  }
}
