/*
 * Steers the loop between batches: whether it goes on, how the next pick is sorted and how long to
 * wait. One pass() advances the pick counter, then calls one of the three after_ functions, and
 * run() sleeps for the time it returns. Failed picks and failed batches share one back-off.
 */
#include "lib/jobs_common/job_loop.h"

#include "lib/reflect/words.h"

using namespace std::chrono_literals;
using std::chrono::milliseconds;

JobLoop::JobLoop(const CommonEnv& env, JobLoopProfile profile)
    : env_(env), profile_(std::move(profile)), idle_logger_(env.no_op_logger_interval) {}

bool JobLoop::may_go_on(const StopFlag& stop_flag) const {
  std::error_code ignored;
  // With the error code, a path that can't be examined counts as no pause file instead of
  // throwing.
  while (!stop_flag.is_set() && profile_.pause_file &&
         std::filesystem::is_regular_file(*profile_.pause_file, ignored)) {
    log_warn("Pause file exists. Pausing until deleted: {}", quoted_text(profile_.pause_file->string()));
    stop_flag.pause(30s);
  }
  if (!stop_flag.is_set()) return true;
  log_warn("Job runner main loop is shut down.");
  return false;
}

// Returns false for every Nth pick, so that jobs with a low priority get their turn, too.
bool JobLoop::next_pick_is_by_priority() {
  // For N = 3 the calls give true, true, true, false, true, true, false. For 0 the result is
  // always false.
  bool by_priority = picks_ < env_.low_priority_starvation_prevention_every_nth;
  picks_ = by_priority ? picks_ + 1 : 1;
  return by_priority;
}

milliseconds JobLoop::after_failed_pick(const Error& error) {
  if (profile_.level_of_failed_picks == LogLevel::Error) log_error("Error querying jobs: {}", error.debug());
  else log_warn("Error querying jobs: {}", error.debug());
  return back_off();
}

milliseconds JobLoop::after_empty_pick() {
  idle_logger_.log_message_after_awhile(profile_.idle_line);
  if (profile_.empty_pick_resets_back_off) back_off_ = first_back_off;
  return env_.job_batch_wait;
}

milliseconds JobLoop::after_batch(const Result<void>& outcome) {
  if (!outcome) {
    log_warn("Error running job batch: {}", outcome.error().debug());
    return back_off();
  }
  back_off_ = first_back_off;
  return env_.job_batch_wait;
}

// Returns the present wait and stores one that is a second longer: 500 ms, 1500 ms, 2500 ms.
milliseconds JobLoop::back_off() { return std::exchange(back_off_, back_off_ + 1s); }
