/*
 * Copies the total of each weight's daily counts into the cached count of the weight itself. The
 * totals are read in one call and compared with the cached values, so only weights with a new
 * total are written.
 */
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"
#include "service/job/deprecated/usage_stats_job/tasks/counting.h"

Result<UpdateCounts> update_cached_usage_counts(Transactor db) {
  auto weights = TRY(mysql_queries::list_model_weight_usage_totals(db));
  log_info("Records found: {}", weights.size());

  UpdateCounts counts;
  for (auto& weight : weights) {
    // A missing total becomes 0, which write_if_changed skips, so a cached count of 5 stays 5.
    auto total = weight.total_usage_count.value_or(0);
    TRY(write_if_changed(counts, total, weight.cached_usage_count, [&] {
      log_info("Total all-time uses for model {} : {}", weight.token, total);
      return mysql_queries::update_model_weight_cached_usage_count(db, weight.token, total);
    }));
  }
  return counts;
}

void update_model_weights_cached_usage_field(const Worker& worker, const JobSettings& settings) {
  repeat_passes(worker, settings, "update model weights cached usage field", [&](Transactor db) -> Result<void> {
    log_update_counts(TRY(update_cached_usage_counts(db)));
    worker.stop_flag.pause(settings.between_job_batch_wait);
    return {};
  });
}
