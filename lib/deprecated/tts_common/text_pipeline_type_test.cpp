/*
 * Checks that a missing date and the very start of 2023 both give EnglishV1 while one second
 * earlier gives LegacyMurmela, and that variant names must match exactly, so a leading blank is an
 * error.
 */
#include "lib/deprecated/tts_common/text_pipeline_type.h"

#include <gtest/gtest.h>

TEST(TextPipelineType, IsGuessedFromTheModelsAge) {
  using namespace std::chrono;
  DateTime epoch = sys_days(2023y / 1 / 1);
  EXPECT_EQ(guess_text_pipeline_heuristic(std::nullopt), TextPipelineType::EnglishV1);
  EXPECT_EQ(guess_text_pipeline_heuristic(epoch), TextPipelineType::EnglishV1);
  EXPECT_EQ(guess_text_pipeline_heuristic(epoch - 1s), TextPipelineType::LegacyMurmela);
  EXPECT_EQ(from_str<TextPipelineType>("legacy_murmela_2"), TextPipelineType::LegacyMurmela2);
  EXPECT_EQ(from_str<TextPipelineType>(" english_v1").error().display(), "invalid variant:  english_v1");
}
