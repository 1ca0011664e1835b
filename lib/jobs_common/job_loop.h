#pragma once
// The main loop of workers that have their own job table: picks a batch of jobs, processes it, and waits.
#include <filesystem>

#include "lib/jobs_common/common_env.h"
#include "lib/jobs_common/no_op_logger.h"
#include "lib/jobs_common/stop_flag.h"
#include "lib/log/log.h"

// The settings that differ between these workers.
struct JobLoopProfile {
  std::string_view idle_line;
  LogLevel level_of_failed_picks;
  bool empty_pick_resets_back_off;
  std::optional<std::filesystem::path> pause_file = {};  // no jobs are picked while it exists
};

// pick(bool sort_by_priority) returns a Result with a list of jobs, and process(jobs) returns a Result<void>.
class JobLoop {
 public:
  JobLoop(const CommonEnv& env, JobLoopProfile profile);

  void run(const StopFlag& stop_flag, auto&& pick, auto&& process) {
    while (may_go_on(stop_flag)) stop_flag.pause(pass(pick, process));
  }

  // Picks and processes one batch. Returns how long to wait before the next one.
  std::chrono::milliseconds pass(auto&& pick, auto&& process) {
    auto jobs = pick(next_pick_is_by_priority());
    if (!jobs) return after_failed_pick(jobs.error());
    if (jobs->empty()) return after_empty_pick();
    log_info("Queried {} jobs from database", jobs->size());
    return after_batch(process(*jobs));
  }

 private:
  static constexpr std::chrono::milliseconds first_back_off{500};

  bool may_go_on(const StopFlag& stop_flag) const;
  bool next_pick_is_by_priority();
  std::chrono::milliseconds after_failed_pick(const Error& error);
  std::chrono::milliseconds after_empty_pick();
  std::chrono::milliseconds after_batch(const Result<void>& outcome);
  std::chrono::milliseconds back_off();

  CommonEnv env_;
  JobLoopProfile profile_;
  NoOpLogger idle_logger_;
  std::chrono::milliseconds back_off_ = first_back_off;
  uint64_t picks_ = 0;  // since the last one that ignored the priority
};
