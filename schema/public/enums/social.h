#pragma once
// The kinds of entities that users can rate, bookmark, comment on and feature.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class StatsEntityType : uint8_t { Comment, MediaFile, ModelWeight };
constexpr auto words_of(StatsEntityType) { return words("comment", "media_file", "model_weight"); }

enum class UserRatingEntityType : uint8_t { MediaFile, ModelWeight, TtsModel, TtsResult, W2lTemplate, W2lResult };
constexpr auto words_of(UserRatingEntityType) {
  return words("media_file", "model_weight", "tts_model", "tts_result", "w2l_template", "w2l_result");
}

enum class UserRatingValue : uint8_t { Neutral, Positive, Negative };
constexpr auto words_of(UserRatingValue) { return words("neutral", "positive", "negative"); }
inline std::string column_error(UserRatingValue value, std::string_view text) { return invalid_value_for(value, text); }

enum class UserBookmarkEntityType : uint8_t {
  User, TtsModel, TtsResult, W2lTemplate, W2lResult, MediaFile, ModelWeight,
  VoiceConversionModel, ZsVoice,
};
constexpr auto words_of(UserBookmarkEntityType) {
  return words(
      "user", "tts_model", "tts_result", "w2l_template", "w2l_result", "media_file", "model_weight",
      "voice_conversion_model", "zs_voice");
}

enum class CommentEntityType : uint8_t { User, MediaFile, ModelWeight, TtsModel, TtsResult, W2lTemplate, W2lResult };
constexpr auto words_of(CommentEntityType) {
  return words("user", "media_file", "model_weight", "tts_model", "tts_result", "w2l_template", "w2l_result");
}

enum class FeaturedItemEntityType : uint8_t { MediaFile, ModelWeight, User };
constexpr auto words_of(FeaturedItemEntityType) { return words("media_file", "model_weight", "user"); }
