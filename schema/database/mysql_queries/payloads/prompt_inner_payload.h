#pragma once
// The less common settings of a prompt, stored as JSON in its row.
#include "lib/reflect/type.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// The stored name of a style, which may no longer exist.
using EncodedStyleTransferName = std::string;
inline std::optional<StyleTransferName> to_style_name(std::string_view encoded) {
  return find_str<StyleTransferName>(encoded);
}

struct PromptInnerPayload {
  reflect::OmitEmpty<EncodedStyleTransferName> style_name;
  reflect::OmitEmpty<bool> face_detailer;
  reflect::OmitEmpty<bool> used_upscaler;
  reflect::OmitEmpty<bool> lipsync_enabled;
  reflect::OmitEmpty<float> strength;
  reflect::OmitEmpty<uint64_t> inference_duration;  // in milliseconds
  reflect::OmitEmpty<std::string> main_ipa_workflow;
  reflect::OmitEmpty<std::string> face_detailer_workflow;
  reflect::OmitEmpty<std::string> upscaler_workflow;
  reflect::OmitEmpty<bool> disable_lcm;
  reflect::OmitEmpty<bool> use_cinematic;
  reflect::OmitEmpty<MediaFileToken> global_ipa_token;
  reflect::OmitEmpty<std::string> travel_prompt;
  reflect::OmitEmpty<uint8_t> frame_skip;

  // Writers use the short keys. Readers accept either.
  static constexpr reflect::Spelling spellings[] = {
      {"style_name", "sn", "style_name"},
      {"face_detailer", "fd", "face_detailer"},
      {"used_upscaler", "up", "used_upscaler"},
      {"lipsync_enabled", "le", "lipsync_enabled"},
      {"strength", "st", "strength"},
      {"inference_duration", "d", "inference_duration"},
      {"main_ipa_workflow", "wip", "main_ipa_workflow"},
      {"face_detailer_workflow", "wfd", "face_detailer_workflow"},
      {"upscaler_workflow", "wu", "upscaler_workflow"},
      {"disable_lcm", "dl", "disable_lcm"},
      {"use_cinematic", "uc", "use_cinematic"},
      {"global_ipa_token", "gi", "global_ipa_token"},
      {"travel_prompt", "tp", "travel_prompt"},
      {"frame_skip", "fs", "frame_skip"},
  };
};

}  // namespace mysql_queries
