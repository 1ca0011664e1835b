/*
 * Recomputes the daily spends of users, one UTC date after the other, from a configured start up
 * to and including today. For each date the spends are aggregated in the database and written back
 * row by row. A failed date or row is reported and followed by a pause, and the work goes on with
 * the next one.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"
#include "service/job/spend_rollup_job/job/backfills.h"
#include "service/job/spend_rollup_job/job/report_failure.h"

using namespace std::chrono;

static constexpr sys_days before_all_payments = 2020y / 1 / 1;

// An explicit start date takes precedence over a number of days, and is used as it is.
Date resolve_start_date(const RollupSettings& settings, Date today) {
  if (settings.backfill_start_date) return *settings.backfill_start_date;
  if (settings.backfill_days) {
    // A negative number counts as 0, which leaves only today.
    auto wanted = days(std::max<int64_t>(*settings.backfill_days, 0));
    // The subtraction can't go back past 2020-01-01. With 7 days and today being January 10, the
    // window starts on January 3 and covers eight dates, as both ends are included.
    return sys_days(today) - std::min(wanted, sys_days(today) - before_all_payments);
  }
  log_warn(
      "⚠️  Neither BACKFILL_START_DATE nor BACKFILL_DAYS is set — backfilling user_daily_spends for ALL TIME. "
      "This is expensive; set one to bound the window.");
  return before_all_payments;
}

// Returns the number of rows written.
static Result<size_t> process_date(const Worker& worker, const RollupSettings& settings, Date date) {
  auto spends = TRY(mysql_queries::aggregate_daily_spends_for_date(worker.mysql, date));
  size_t upserted = 0;
  for (const auto& spend : spends) {
    // A stop ends the date early, yet still returns the rows written so far as a success.
    if (worker.stop_flag.is_set()) break;
    auto written = mysql_queries::upsert_user_daily_spend(worker.mysql, date, spend);
    if (written) {
      ++upserted;
      worker.job_stats.increment_success_count();
      continue;
    }
    report_failure(
        worker,
        {fmt::format("Daily upsert failed for user {} on {}", spend.user_token, format_date(date)),
         "spend-rollup: daily upsert error", fmt::format("user={} date={}", spend.user_token, format_date(date))},
        written.error());
    worker.stop_flag.pause(settings.error_recovery_delay);
  }
  return upserted;
}

void backfill_daily_spends(const Worker& worker, const RollupSettings& settings) {
  Date today = floor<days>(utc_now()), first = resolve_start_date(settings, today);
  log_info("Daily-spends backfill window: {} .. {} (UTC).", format_date(first), format_date(today));
  size_t total = 0;
  for (Date date : generate_dates_inclusive(first, today)) {
    if (worker.stop_flag.is_set()) return;
    auto day = format_date(date);
    auto upserted = process_date(worker, settings, date);
    // Here the aggregation itself failed. Failed rows have already been reported by process_date
    // and don't make it fail.
    if (!upserted) {
      report_failure(
          worker,
          {"Daily-spends aggregation failed for " + day, "spend-rollup: daily aggregation error", "date=" + day},
          upserted.error());
      worker.stop_flag.pause(settings.error_recovery_delay);
    } else if (*upserted > 0) {
      total += *upserted;
      log_info("  {}: upserted {} daily row(s).", day, *upserted);
    }
    worker.stop_flag.pause(settings.query_delay);
  }
  // After a stop the total would be incomplete, so completion isn't announced.
  if (!worker.stop_flag.is_set()) log_info("Daily-spends backfill complete: {} row(s) upserted.", total);
}
