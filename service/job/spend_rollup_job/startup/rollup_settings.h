#pragma once
#include "service/job/spend_rollup_job/job/spend_summary.h"

struct RollupSettings {
  std::chrono::seconds sleep_between_cycles;
  std::chrono::milliseconds query_delay;      // after each day and each user, to reduce the load on the database
  std::chrono::seconds error_recovery_delay;  // added after a failure
  int64_t summary_user_page_size;
  std::optional<Date> backfill_start_date;
  std::optional<int64_t> backfill_days;
  ReengagementRule reengagement;

  static Result<RollupSettings> from_env();
};
