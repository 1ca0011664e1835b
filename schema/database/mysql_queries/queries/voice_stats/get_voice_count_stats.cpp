/*
 * Gets both counts from one pass over `tts_models`. The CASE has no ELSE and gives NULL for a
 * voice with either deletion date, which COUNT skips.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/voice_stats/voice_stats.h"

namespace mysql_queries {

Result<VoiceCountStats> get_voice_count_stats(Transactor db) {
  auto stats = db.fetch_one<VoiceCountStats>(R"(
      SELECT
        COUNT(*) AS all_voices_count_including_deleted,
        COUNT(CASE WHEN user_deleted_at IS NULL AND mod_deleted_at IS NULL THEN 1 END) AS public_voices_count
      FROM tts_models)");
  if (stats) return *stats;
  if (stats.error().is_not_found()) return VoiceCountStats{-1, -1};
  log_warn("get voice count stats error: {}", debug(stats.error()));
  return fail("couldn't fetch voice count stats");
}

}  // namespace mysql_queries
