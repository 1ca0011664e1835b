#include "lib/deprecated/tts_common/text_pipeline_type.h"

// Voice models made since then are trained on the English pipeline.
static constexpr DateTime ENGLISH_V1_EPOCH = std::chrono::sys_days(std::chrono::year(2023) / 1 / 1);

TextPipelineType guess_text_pipeline_heuristic(std::optional<DateTime> model_created_at) {
  bool is_older = model_created_at && *model_created_at < ENGLISH_V1_EPOCH;
  return is_older ? TextPipelineType::LegacyMurmela : TextPipelineType::EnglishV1;
}
