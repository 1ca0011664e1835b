/*
 * Sums up the daily counts of each weight and stores a total in the weight's own row, so that
 * callers can compare the two and update the stored one.
 */
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

namespace mysql_queries {

Result<std::vector<ModelWeightUsageTotal>, DatabaseError> list_model_weight_usage_totals(Transactor db) {
  // The outer join keeps weights without daily counts, whose sum is NULL. SUM yields a decimal,
  // hence the cast.
  return db.fetch_all<ModelWeightUsageTotal>(R"(
      SELECT
        w.token,
        w.cached_usage_count,
        CAST(SUM(counts.usage_count) AS UNSIGNED) AS total_usage_count
      FROM model_weights AS w
      LEFT OUTER JOIN model_weight_usage_counts AS counts ON counts.token = w.token
      GROUP BY w.id)");
}

Result<void, DatabaseError> update_model_weight_cached_usage_count(Transactor db, const ModelWeightToken& token,
                                                                   uint64_t usage_count) {
  // Assigning updated_at to itself stops an automatic update of that column.
  TRY(db.execute(R"(
      UPDATE model_weights
      SET cached_usage_count = ?, updated_at = updated_at
      WHERE token = ?
      LIMIT 1)",
                 usage_count, token));
  return {};
}

}  // namespace mysql_queries
