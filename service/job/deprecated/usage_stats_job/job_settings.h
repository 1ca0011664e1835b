/*
 * Holds the job's pauses in milliseconds; read_from_env returns them all or an error.
 */
#pragma once
#include <chrono>

#include "lib/result/result.h"

struct JobSettings {
  std::chrono::milliseconds between_job_wait;
  std::chrono::milliseconds between_job_batch_wait;
  std::chrono::milliseconds between_query_wait;
  std::chrono::milliseconds between_error_wait;

  static Result<JobSettings> read_from_env();
};
