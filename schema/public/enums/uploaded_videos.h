/*
 * Lists the model families, exact models and websites that can be named for an uploaded video,
 * each with its words in value order. The model reported in a note is an alias of the detected
 * model type, not a copy, so both share one word list and one set of older words.
 */
#pragma once
// Videos that visitors upload to find out, or to report, which model made them.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class UploadedVideoDetectedModelFamily : uint8_t { Seedance, Veo, Sora, Kling, Grok, HappyHorse };
constexpr auto words_of(UploadedVideoDetectedModelFamily) {
  return words("seedance", "veo", "sora", "kling", "grok", "happy_horse");
}

enum class UploadedVideoDetectedModelType : uint8_t {
  GrokVideo, GrokImagineVideo, GrokImagineVideo1p5,
  Kling16Pro, Kling21Pro, Kling21Master, Kling2p5TurboPro, Kling2p6Pro,
  Kling3p0Standard, Kling3p0Pro,
  HappyHorse1p0,
  Seedance10Lite, Seedance1p5Pro, Seedance2p0, Seedance2p0Fast, Seedance2p0BytePlus,
  Seedance2p0BytePlusFast, Seedance2p0Ultra, Seedance2p0UltraFast, Seedance2p0BytePlusUltra,
  Seedance2p0BytePlusUltraFast,
  Sora2, Sora2Pro,
  Veo2, Veo3, Veo3Fast, Veo3p1, Veo3p1Fast,
};
// The words can't be derived from the value names. Kling16Pro is "kling_1p6_pro", with a p for the
// decimal point, while BytePlus shrinks to "bp", Ultra to "u" and both together to "bpu".
constexpr auto words_of(UploadedVideoDetectedModelType) {
  return words(
      "grok_video", "grok_imagine_video", "grok_imagine_video_1p5",
      "kling_1p6_pro", "kling_2p1_pro", "kling_2p1_master", "kling_2p5_turbo_pro", "kling_2p6_pro",
      "kling_3p0_standard", "kling_3p0_pro",
      "happy_horse_1p0",
      "seedance_1p0_lite", "seedance_1p5_pro", "seedance_2p0", "seedance_2p0_fast", "seedance_2p0_bp",
      "seedance_2p0_bp_fast", "seedance_2p0_u", "seedance_2p0_u_fast", "seedance_2p0_bpu",
      "seedance_2p0_bpu_fast",
      "sora_2", "sora_2_pro",
      "veo_2", "veo_3", "veo_3_fast", "veo_3p1", "veo_3p1_fast");
}
using UploadedVideoNoteReportedModelType = UploadedVideoDetectedModelType;
// Pairs earlier JSON words with current values, so "preview_model" stands for Seedance2p0. The
// array size is written out and must grow with the list, since a third entry wouldn't compile with
// a size of 2.
constexpr auto older_json_words_of(UploadedVideoDetectedModelType) {
  using enum UploadedVideoDetectedModelType;
  return std::array<reflect::OlderWord, 2>{{{"preview_model", Seedance2p0}, {"preview_model_fast", Seedance2p0Fast}}};
}

enum class UploadedVideoNoteReportedWebsite : uint8_t { Runway, Higgsfield, Krea, OpenArt, Zentile, Magnific, FreePik };
constexpr auto words_of(UploadedVideoNoteReportedWebsite) {
  return words("runway", "higgsfield", "krea", "open_art", "zentile", "magnific", "free_pik");
}
