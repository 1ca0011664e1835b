/*
 * Reads the job's four pauses from environment variables that hold milliseconds. The number beside
 * each name is the default, and the first error ends the read.
 */
#include "service/job/deprecated/usage_stats_job/job_settings.h"

#include "lib/easyenv/env.h"

Result<JobSettings> JobSettings::read_from_env() {
  JobSettings settings;
  settings.between_job_wait = TRY(get_env_millis("BETWEEN_JOB_WAIT_MILLIS", 100));
  settings.between_job_batch_wait = TRY(get_env_millis("BETWEEN_JOB_BATCH_WAIT_MILLIS", 5000));
  settings.between_query_wait = TRY(get_env_millis("BETWEEN_QUERY_WAIT_MILLIS", 100));
  settings.between_error_wait = TRY(get_env_millis("BETWEEN_ERROR_WAIT_MILLIS", 10000));
  return settings;
}
