#pragma once
// How often a model weight was used: by day in model_weight_usage_counts, in total in model_weights.cached_usage_count.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct ModelUseCount {
  ModelWeightToken token;
  std::optional<uint64_t> maybe_previously_cached_model_use_count;  // what is stored for that day
  uint64_t usage_count;
};
// The media files of one day (UTC) by the weight that made them, also under the weight's older token. Most used first.
Result<std::vector<ModelUseCount>, DatabaseError> count_all_model_usages_on_date(Transactor db, Date date);
// The same of the older voices' results, where a weight's older token counts first. What is stored isn't looked up.
Result<std::vector<ModelUseCount>, DatabaseError> count_all_legacy_model_usages_on_date(Transactor db, Date date);
Result<void, DatabaseError> upsert_model_weight_usage_count_for_date(Transactor db, const ModelWeightToken& token,
                                                                     Date date, uint64_t usage_count);

struct ModelWeightUsageTotal {
  ModelWeightToken token;
  uint64_t cached_usage_count;
  std::optional<uint64_t> total_usage_count;  // none without a counted day
};
// Every weight, deleted ones too.
Result<std::vector<ModelWeightUsageTotal>, DatabaseError> list_model_weight_usage_totals(Transactor db);
// The row's updated_at stays as it was.
Result<void, DatabaseError> update_model_weight_cached_usage_count(Transactor db, const ModelWeightToken& token,
                                                                   uint64_t usage_count);

}  // namespace mysql_queries
