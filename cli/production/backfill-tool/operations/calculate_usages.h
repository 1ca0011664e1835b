#pragma once
#include "cli/production/backfill-tool/args.h"
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"

using CountUsages = decltype(&mysql_queries::count_all_model_usages_on_date);

// Counts each day anew, today unless told otherwise, and writes the counts over the stored ones. A weight that wasn't
// used on a day keeps what is stored.
Result<void> calculate_usages(const SubArgs& args, const mysql::Pool& pool, CountUsages count_usages);
