#pragma once
// Settings of the mail worker and the speech worker: how often they query their job tables, and with which limits.
#include <chrono>

#include "lib/result/result.h"

struct CommonEnv {
  std::chrono::milliseconds job_batch_wait;
  uint8_t job_max_attempts;  // not counting the first
  uint32_t job_batch_size;
  std::chrono::milliseconds no_op_logger_interval;
  uint64_t low_priority_starvation_prevention_every_nth;

  static Result<CommonEnv> read_from_env();
};
