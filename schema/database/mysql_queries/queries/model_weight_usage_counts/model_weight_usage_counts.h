#pragma once
// Counts of how often model weights were used: per day in model_weight_usage_counts, and in total in
// model_weights.cached_usage_count.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct ModelUseCount {
  ModelWeightToken token;
  std::optional<uint64_t> maybe_previously_cached_model_use_count;  // the count that is already stored for that day
  uint64_t usage_count;
};
// Counts the media files of one day (UTC) per model weight that generated them, most used first. A file may also refer
// to a weight by its older token.
Result<std::vector<ModelUseCount>, DatabaseError> count_all_model_usages_on_date(Transactor db, Date date);
// Does the same for the results of the older voices. If a result refers to a token that is the older token of one
// weight and the new token of another, the first of the two is counted. The stored counts are not read.
Result<std::vector<ModelUseCount>, DatabaseError> count_all_legacy_model_usages_on_date(Transactor db, Date date);
Result<void, DatabaseError> upsert_model_weight_usage_count_for_date(Transactor db, const ModelWeightToken& token,
                                                                     Date date, uint64_t usage_count);

struct ModelWeightUsageTotal {
  ModelWeightToken token;
  uint64_t cached_usage_count;
  std::optional<uint64_t> total_usage_count;  // absent if no day has been counted
};
// Returns all weights, including deleted ones.
Result<std::vector<ModelWeightUsageTotal>, DatabaseError> list_model_weight_usage_totals(Transactor db);
// Doesn't change the row's updated_at.
Result<void, DatabaseError> update_model_weight_cached_usage_count(Transactor db, const ModelWeightToken& token,
                                                                   uint64_t usage_count);

}  // namespace mysql_queries
