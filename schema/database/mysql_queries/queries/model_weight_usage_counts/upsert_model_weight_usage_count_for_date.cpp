/*
 * Stores the count of one weight for one day, replacing an earlier one.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

namespace mysql_queries {

Result<void, DatabaseError> upsert_model_weight_usage_count_for_date(Transactor db, const ModelWeightToken& token,
                                                                     Date date, uint64_t usage_count) {
  // Zero counts as success but writes nothing, so an already stored count stays.
  if (usage_count == 0) {
    log_info("Skipping insert for zero usage count");
    return {};
  }
  // Replaces rather than adds: 5 followed by 8 gives 8, so repeating a call is harmless.
  TRY(db.execute(R"(
      INSERT INTO model_weight_usage_counts
      SET token = ?, on_date = ?, usage_count = ?
      ON DUPLICATE KEY UPDATE usage_count = VALUES(usage_count))",
                 token, date, usage_count));
  return {};
}

}  // namespace mysql_queries
