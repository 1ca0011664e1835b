#pragma once
#include <set>

#include "schema/public/enums/media_files.h"

// The products by which clients can filter a list of media files. Some of them cover several of the stored categories.
enum class AutoProductCategory : uint8_t {
  Voice,
  Lipsync,
  LivePortrait,
  FaceAnimator,
  FaceMirror,
  Vst,
  Studio,
  Tts,
  VoiceConversion,
  ZsVoice,
  Mocap,
  ImageGen,
  VideoFilter,
  Workflow,
};
constexpr auto words_of(AutoProductCategory) {
  return words("voice", "lipsync", "live_portrait", "face_animator", "face_mirror", "vst", "studio", "tts",
               "voice_conversion", "zs_voice", "mocap", "image_gen", "video_filter", "workflow");
}
inline std::string from_str_error(AutoProductCategory, std::string_view text) {
  return "Invalid AutoProductCategory: " + std::string(text);
}

std::set<MediaFileOriginProductCategory> expand_to_db_product_categories(AutoProductCategory category);
