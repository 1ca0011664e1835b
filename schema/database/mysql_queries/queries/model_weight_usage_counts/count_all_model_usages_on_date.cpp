/*
 * Counts the media files of one day per model weight, next to the count already stored for that
 * day, so that a caller can see what changed.
 */
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

namespace mysql_queries {

Result<std::vector<ModelUseCount>, DatabaseError> count_all_model_usages_on_date(Transactor db, Date date) {
  // The date of the stored count is tested in the join, because in WHERE it would drop weights
  // without one. If a token matches both ways, the current token wins here.
  return db.fetch_all<ModelUseCount>(R"(
      SELECT
        COALESCE(w.token, w_old.token) AS token,
        mwuc.usage_count AS maybe_previously_cached_model_use_count,
        COUNT(*) AS usage_count
      FROM media_files AS f
      LEFT OUTER JOIN model_weights AS w ON f.maybe_origin_model_token = w.token
      LEFT OUTER JOIN model_weights AS w_old ON f.maybe_origin_model_token = w_old.maybe_migration_old_model_token
      LEFT OUTER JOIN model_weight_usage_counts AS mwuc
        ON COALESCE(w.token, w_old.token) = mwuc.token AND mwuc.on_date = ?
      WHERE COALESCE(w.token, w_old.token) IS NOT NULL
        AND f.created_at >= ?
        AND f.created_at < DATE_ADD(?, INTERVAL 1 DAY)
      GROUP BY COALESCE(w.token, w_old.token), mwuc.usage_count
      ORDER BY COUNT(*) DESC)",
                                     date, date, date);
}

}  // namespace mysql_queries
