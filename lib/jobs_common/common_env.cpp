/*
 * Reads the job settings from environment variables, with a default for each. TRY returns at the
 * first value that can't be read, so callers get either complete settings or an error.
 */
#include "lib/jobs_common/common_env.h"

#include "lib/easyenv/env.h"

Result<CommonEnv> CommonEnv::read_from_env() {
  CommonEnv env;
  env.job_batch_wait = TRY(get_env_millis("JOB_BATCH_WAIT_MILLIS", 100));
  env.job_max_attempts = TRY(get_env_num<uint8_t>("JOB_MAX_ATTEMPTS", 3));
  env.job_batch_size = TRY(get_env_num<uint32_t>("JOB_BATCH_SIZE", 10));
  env.no_op_logger_interval = TRY(get_env_millis("NO_OP_LOGGER_MILLIS", 15000));
  TRY(get_env_millis("DEBUG_JOB_END_SLEEP_MILLIS", 0));  // must be a number, though no worker uses it any more
  env.low_priority_starvation_prevention_every_nth =
      TRY(get_env_num<uint64_t>("LOW_PRIORITY_STARVATION_PREVENTION_EVERY_NTH", 3));
  return env;
}
