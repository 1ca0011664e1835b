/*
 * Samples the newest rows of `tts_results` by id and splits them by where they were generated. The
 * limit sits in the subquery, so it applies before the filter; outside, it would limit the single
 * row of the count instead.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/voice_stats/voice_stats.h"

namespace mysql_queries {

Result<OnPremWorkerStats> get_on_prem_worker_stats(Transactor db, uint32_t sample_size) {
  auto on_prem = db.fetch_one<int64_t>(R"(
      SELECT COUNT(*) AS on_prem_count
      FROM (
        SELECT is_generated_on_prem
        FROM tts_results
        ORDER BY id DESC
        LIMIT ?
      ) AS newest
      WHERE is_generated_on_prem IS TRUE)",
                                       sample_size);
  if (on_prem) return OnPremWorkerStats{sample_size, *on_prem, int64_t{sample_size} - *on_prem};
  if (on_prem.error().is_not_found()) return OnPremWorkerStats{-1, -1, -1};
  log_warn("get on prem worker stats error: {}", debug(on_prem.error()));
  return fail("couldn't fetch on prem worker stats");
}

}  // namespace mysql_queries
