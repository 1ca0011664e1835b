/*
 * Counts the usages of each requested day again with the query function that the caller passes in,
 * and writes one stored row per model. One connection serves the whole run, and the first query
 * that fails ends it.
 */
#include "cli/production/backfill-tool/operations/calculate_usages.h"

#include "lib/log/log.h"
#include "lib/time/stopwatch.h"
#include "lib/time/time.h"

Result<void> calculate_usages(const SubArgs& args, const mysql::Pool& pool, CountUsages count_usages) {
  log_info("Grab mysql connection...");
  auto connection = TRY(pool.acquire());
  log_info("Backfill args: {}", debug(args));

  Date today = std::chrono::floor<std::chrono::days>(utc_now());
  Stopwatch batch;
  // A missing bound falls back to today on its own, so giving only a start date covers the span
  // from then up to today.
  for (auto date : generate_dates_inclusive(args.start_date.value_or(today), args.end_date.value_or(today))) {
    log_info("Finding usages for date: {}", format_date(date));
    auto models = TRY(count_usages(connection, date));
    // The filter comes after the query, so naming one model saves writes but not the counting.
    if (args.model_token) std::erase_if(models, [&](const auto& model) { return model.token != *args.model_token; });
    log_info("Records found: {}", models.size());
    for (const auto& model : models) {
      log_info("Date: {} Token: {} Uses: {} (batch elapsed: {} seconds)", format_date(date), model.token,
               model.usage_count, static_cast<uint64_t>(batch.milliseconds() / 1000));
      TRY(mysql_queries::upsert_model_weight_usage_count_for_date(connection, model.token, date, model.usage_count));
    }
  }
  return {};
}
