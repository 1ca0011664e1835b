#pragma once
#include "lib/caching/single_item_ttl_cache.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"

using QueueLengthCache = SingleItemTtlCache<mysql_queries::InferenceQueueLengthResult>;

// Returns the number of pending jobs. It is cached, because every open page polls it. If the database fails, the last
// known number counts as fresh again.
Result<mysql_queries::InferenceQueueLengthResult, DatabaseError> cached_queue_length(const QueueLengthCache& cache,
                                                                                     Transactor db);
