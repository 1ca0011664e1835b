#pragma once
#include "cli/production/backfill-tool/args.h"
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

using CountUsages = decltype(&mysql_queries::count_all_model_usages_on_date);

// Counts the usages of each requested day again, by default only today, and overwrites the stored counts. The stored
// count of a weight that wasn't used on a day stays.
Result<void> calculate_usages(const SubArgs& args, const mysql::Pool& pool, CountUsages count_usages);
