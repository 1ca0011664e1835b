#pragma once
// The two passes of a cycle. Both compute their rows anew from the events and delete none. What fails is logged, paged
// and counted, and left for the next cycle; they end early only for the stop flag.
#include "service/job/spend_rollup_job/startup/rollup_settings.h"
#include "service/job/worker/worker.h"

// Every day from the start date up to today.
void backfill_daily_spends(const Worker& worker, const RollupSettings& settings);
Date resolve_start_date(const RollupSettings& settings, Date today);

// Every user who has events.
void backfill_user_summaries(const Worker& worker, const RollupSettings& settings);
