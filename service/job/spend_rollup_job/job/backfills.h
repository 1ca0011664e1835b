#pragma once
// The two passes of a cycle. Both calculate their rows again from the payment events, and delete none. A failure is
// logged, raises an alert and is counted, and the next cycle tries again. If the stop flag is set, they return early.
#include "service/job/spend_rollup_job/startup/rollup_settings.h"
#include "service/job/worker/worker.h"

// Updates every day from the start date to today.
void backfill_daily_spends(const Worker& worker, const RollupSettings& settings);
Date resolve_start_date(const RollupSettings& settings, Date today);

// Updates the summary of every user who has payment events.
void backfill_user_summaries(const Worker& worker, const RollupSettings& settings);
