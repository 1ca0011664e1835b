#pragma once
// Statistics for the older voice models.
#include "schema/database/mysql_queries/errors.h"

namespace mysql_queries {

struct VoiceCountStats {
  int64_t all_voices_count_including_deleted;
  int64_t public_voices_count;
};
Result<VoiceCountStats> get_voice_count_stats(Transactor db);

struct OnPremWorkerStats {
  int64_t total_records_sampled;
  int64_t on_prem_count;
  int64_t cloud_count;
};
// Counts how many of the newest `sample_size` speech results were generated on premises. All others count as generated
// in the cloud, even if there are fewer results than `sample_size`.
Result<OnPremWorkerStats> get_on_prem_worker_stats(Transactor db, uint32_t sample_size);

}  // namespace mysql_queries
