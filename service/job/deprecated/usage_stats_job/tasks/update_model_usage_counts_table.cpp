/*
 * Keeps the stored usage counts per weight and day in line with the files in the database. Each
 * pass goes through the dates of get_dates one at a time, and rows whose count is unchanged aren't
 * written again.
 */
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"
#include "service/job/deprecated/usage_stats_job/tasks/counting.h"

// Includes two days before today, because files may arrive late, and two after, because clocks may differ.
static std::vector<Date> get_dates() {
  // Rounds down to midnight, so on 3 February the range is 1 to 5 February.
  auto today = std::chrono::floor<std::chrono::days>(utc_now());
  return generate_dates_inclusive(today - std::chrono::days(2), today + std::chrono::days(2));
}

Result<UpdateCounts> update_usage_counts_on(Transactor db, Date date) {
  log_info("Finding usages for date: {}", format_date(date));
  auto models = TRY(mysql_queries::count_all_model_usages_on_date(db, date));
  log_info("Records found: {}", models.size());

  UpdateCounts counts;
  for (auto& model : models) {
    // A weight without a row for this date has 0 stored, so a first count of 2 is written.
    auto stored = model.maybe_previously_cached_model_use_count.value_or(0);
    TRY(write_if_changed(counts, model.usage_count, stored, [&] {
      log_info("Date: {} Token: {} Uses: {}", format_date(date), model.token, model.usage_count);
      return mysql_queries::upsert_model_weight_usage_count_for_date(db, model.token, date, model.usage_count);
    }));
  }
  return counts;
}

void update_model_usage_counts_table(const Worker& worker, const JobSettings& settings) {
  repeat_passes(worker, settings, "update model usage counts table", [&](Transactor db) -> Result<void> {
    for (auto date : get_dates()) {
      // Leaving the loop early still returns success; repeat_passes then sees the same flag and
      // ends.
      if (worker.stop_flag.is_set()) break;
      log_update_counts(TRY(update_usage_counts_on(db, date)));
      worker.stop_flag.pause(settings.between_job_batch_wait);
    }
    return {};
  });
}
