/*
 * Counts the results of one day per model weight, matching each result's model token against both
 * the older and the current tokens of the weights.
 */
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

namespace mysql_queries {

Result<std::vector<ModelUseCount>, DatabaseError> count_all_legacy_model_usages_on_date(Transactor db, Date date) {
  // The range includes its start but not its end: 2024-05-01 covers midnight up to, but not
  // including, midnight of 2024-05-02.
  return db.fetch_all<ModelUseCount>(R"(
      SELECT
        COALESCE(w.token, w_new.token) AS token,
        NULL AS maybe_previously_cached_model_use_count,
        COUNT(*) AS usage_count
      FROM tts_results AS r
      LEFT OUTER JOIN model_weights AS w ON r.model_token = w.maybe_migration_old_model_token
      LEFT OUTER JOIN model_weights AS w_new ON r.model_token = w_new.token
      WHERE COALESCE(w.token, w_new.token) IS NOT NULL
        AND r.created_at >= ?
        AND r.created_at < DATE_ADD(?, INTERVAL 1 DAY)
      GROUP BY COALESCE(w.token, w_new.token)
      ORDER BY COUNT(*) DESC)",
                                     date, date);
}

}  // namespace mysql_queries
