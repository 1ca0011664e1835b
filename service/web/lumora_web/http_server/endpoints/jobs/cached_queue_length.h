#pragma once
#include "lib/caching/single_item_ttl_cache.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"

using QueueLengthCache = SingleItemTtlCache<mysql_queries::InferenceQueueLengthResult>;

// Every open page asks for it again and again. While the database can't tell, an old answer counts as fresh.
Result<mysql_queries::InferenceQueueLengthResult, DatabaseError> cached_queue_length(const QueueLengthCache& cache,
                                                                                     Transactor db);
