/*
 * Checks both statistics against a few inserted rows, starting with an empty table, where the
 * count is 0 and not an error.
 */
#include "schema/database/mysql_queries/queries/voice_stats/voice_stats.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

TEST(VoiceStats, CountVoicesAndTheNewestResults) {
  TestDatabase db;
  EXPECT_EQ(must(get_voice_count_stats(db)).all_voices_count_including_deleted, 0);
  db.insert("tts_models", {});
  db.insert("tts_models", {{"user_deleted_at", "2026-01-01"}});
  db.insert("tts_models", {{"mod_deleted_at", "2026-01-01"}});
  EXPECT_EQ(must(get_voice_count_stats(db)).all_voices_count_including_deleted, 3);
  // One voice was deleted by its user and one by a moderator, which leaves one public.
  EXPECT_EQ(must(get_voice_count_stats(db)).public_voices_count, 1);

  for (bool is_on_prem : {true, true, false, true}) db.insert("tts_results", {{"is_generated_on_prem", is_on_prem}});
  // The newest three are true, false and true, so the oldest result must not be counted.
  auto of_three = must(get_on_prem_worker_stats(db, 3));
  EXPECT_EQ(of_three.total_records_sampled, 3);
  EXPECT_EQ(of_three.on_prem_count, 2);
  EXPECT_EQ(of_three.cloud_count, 1);
  EXPECT_EQ(must(get_on_prem_worker_stats(db, 10)).cloud_count, 7);  // there are only 4 results
}

}  // namespace
}  // namespace mysql_queries
