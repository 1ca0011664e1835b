#pragma once
// Uploaded model weights, and the older voice models with their categories and trends.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class WeightsType : uint8_t {
  HifiganTt2, RvcV2, Sd1_5, Sdxl, SoVitsSvc, Tt2, LoRA, VallE, ComfyUi, GptSoVits,
};
constexpr auto words_of(WeightsType) {
  return words(
      "hifigan_tt2", "rvc_v2", "sd_1.5", "sdxl", "so_vits_svc", "tt2", "loRA", "vall_e", "comfy_ui", "gpt_so_vits");
}

enum class WeightsCategory : uint8_t { ImageGeneration, TextToSpeech, Vocoder, VoiceConversion, WorkflowConfig };
constexpr auto words_of(WeightsCategory) {
  return words("image_generation", "text_to_speech", "vocoder", "voice_conversion", "workflow_config");
}

enum class TtsModelType : uint8_t { Tacotron2, Vits };
constexpr auto words_of(TtsModelType) { return words("tacotron2", "vits"); }

enum class VoiceConversionModelType : uint8_t { RvcV2, SoftVc, SoVitsSvc };
constexpr auto words_of(VoiceConversionModelType) { return words("rvc_v2", "soft_vc", "so_vits_svc"); }

enum class VocoderType : uint8_t { Hifigan, HifiganSuperres, HifiganRocketVc };
constexpr auto words_of(VocoderType) { return words("hifigan", "hifigan-superres", "hifigan_rocket_vc"); }
inline std::string column_error(VocoderType value, std::string_view text) { return invalid_value_for(value, text); }

// Vocoders that come with the older voice models. The ones above are uploaded.
namespace pretrained {
enum class VocoderType : uint8_t { HifiGanSuperResolution, WaveGlow };
constexpr auto words_of(VocoderType) { return words("hifigan-superres", "waveglow"); }
inline std::string column_error(VocoderType value, std::string_view text) { return invalid_value_for(value, text); }
}  // namespace pretrained

namespace model_categories {
enum class ModelType : uint8_t { Tts, W2l };
constexpr auto words_of(ModelType) { return words("tts", "w2l"); }
}  // namespace model_categories

namespace trending_model_analytics {
enum class ModelType : uint8_t { Tts };
constexpr auto words_of(ModelType) { return words("tts"); }
}  // namespace trending_model_analytics

enum class WindowName : uint8_t { Last3Hours, Last3Days, AllTime };
constexpr auto words_of(WindowName) { return words("last_3_hours", "last_3_days", "all_time"); }
