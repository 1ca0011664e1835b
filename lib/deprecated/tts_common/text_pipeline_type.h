#pragma once
// The ways in which a text is normalized before a voice model speaks it.
#include "lib/reflect/type.h"

enum class TextPipelineType : uint8_t { LegacyMurmela, EnglishV1, SpanishV1, SpanishV2, LegacyMurmela2 };
constexpr auto words_of(TextPipelineType) {
  return words("legacy_murmela", "english_v1", "spanish_v1", "spanish_v2", "legacy_murmela_2");
}
inline std::string from_str_error(TextPipelineType, std::string_view text) {
  return "invalid variant: " + std::string(text);
}

// Guesses the type for a voice model that was stored without one.
TextPipelineType guess_text_pipeline_heuristic(std::optional<DateTime> model_created_at);
