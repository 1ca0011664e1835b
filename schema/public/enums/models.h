/*
 * Lists the models by medium, then all that a prompt or job can name in CommonModelType, and
 * finally those of inference jobs in InferenceModelType. Each wider enumeration builds its words
 * by joining the lists of narrower ones, so a change to a narrow list reaches the wider ones as
 * well. Their values aren't joined but written out by hand or left unnamed, and have to follow the
 * same order. Conversions between these enumerations go by word, and get_model_class() goes by
 * position.
 */
#pragma once
// The generative models, who created them, and who runs them. Error messages show the names of the values, not their
// words.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class CommonVideoModel : uint8_t {
  // CommonModelType repeats this list as one block, since it joins these words into its own. A
  // model added here has to be added there at the same place, or the words after it move by one
  // against their values. The numbers differ by the 30 image models that come first there:
  // GrokVideo is 0 here and 30 there.
  GrokVideo, GrokImagineVideo, GrokImagineVideo1p5,
  Flux3, Flux3Draft,
  Kling16Pro, Kling21Pro, Kling21Master, Kling2p5TurboPro, Kling2p6Pro,
  Kling3p0Standard, Kling3p0Pro,
  HappyHorse1p0, Wan3p0, Wan3p0Prime,
  MinimaxH3, MinimaxH3Turbo, MinimaxH3Ultra,
  Seedance10Lite, Seedance1p5Pro, Seedance2p0, Seedance2p0Fast, Seedance2p0BytePlus,
  Seedance2p0BytePlusFast, Seedance2p0Ultra, Seedance2p0UltraFast, Seedance2p0BytePlusUltra,
  Seedance2p0BytePlusUltraFast, Seedance2p0Mini, Seedance2p0BytePlusMini, Seedance2p0BytePlusUltraMini,
  Seedance2p5Preview, Seedance2p5, Seedance2p5Ultra,
  Sora2, Sora2Pro,
  Veo2, Veo3, Veo3Fast, Veo3p1, Veo3p1Fast, Veo3p1Lite,
  ViduQ3, ViduQ3Turbo, PreviewModel, PreviewModelFast,
};
// Parts of some names are shortened: BytePlus is "bp", Ultra is "u" and both together are "bpu" in
// the Seedance words, yet MinimaxH3Ultra keeps "ultra". The words can't be derived from the names
// by a rule.
constexpr auto words_of(CommonVideoModel) {
  return words(
      "grok_video", "grok_imagine_video", "grok_imagine_video_1p5",
      "flux_3", "flux_3_draft",
      "kling_1p6_pro", "kling_2p1_pro", "kling_2p1_master", "kling_2p5_turbo_pro", "kling_2p6_pro",
      "kling_3p0_standard", "kling_3p0_pro",
      "happy_horse_1p0", "wan_3p0", "wan_3p0_prime",
      "minimax_h3", "minimax_h3_turbo", "minimax_h3_ultra",
      "seedance_1p0_lite", "seedance_1p5_pro", "seedance_2p0", "seedance_2p0_fast", "seedance_2p0_bp",
      "seedance_2p0_bp_fast", "seedance_2p0_u", "seedance_2p0_u_fast", "seedance_2p0_bpu",
      "seedance_2p0_bpu_fast", "seedance_2p0_mini", "seedance_2p0_bp_mini", "seedance_2p0_bpu_mini",
      "seedance_2p5_preview", "seedance_2p5", "seedance_2p5_u",
      "sora_2", "sora_2_pro",
      "veo_2", "veo_3", "veo_3_fast", "veo_3p1", "veo_3p1_fast", "veo_3p1_lite",
      "vidu_q3", "vidu_q3_turbo", "preview_model", "preview_model_fast");
}

enum class CommonImageModel : uint8_t {
  // These values also open CommonModelType, in the same order, so a new one has to be inserted in
  // both.
  Flux1Dev, Flux1Schnell, FluxPro11, FluxPro11Ultra,
  GptImage1, GptImage1p5, GptImage2, GptImage2p5Flare, GptImage2p5Sunburst,
  GrokImagineImage, GrokImagineImageQuality,
  Midjourney7, Midjourney7Niji, Midjourney8,
  NanoBanana, NanoBanana2, NanoBananaPro,
  Seedream4, Seedream4p5, Seedream5Lite, Seedream5p0Pro, Seedream5p0ProUltra,
  QwenEdit2511Angles, Flux2LoraAngles,
};
constexpr auto words_of(CommonImageModel) {
  return words(
      "flux_1_dev", "flux_1_schnell", "flux_pro_1p1", "flux_pro_1p1_ultra",
      "gpt_image_1", "gpt_image_1p5", "gpt_image_2", "gpt_image_2p5_flare", "gpt_image_2p5_sunburst",
      "grok_imagine_image", "grok_imagine_image_q",
      "midjourney_7", "midjourney_7_niji", "midjourney_8",
      "nano_banana", "nano_banana_2", "nano_banana_pro",
      "seedream_4", "seedream_4p5", "seedream_5_lite", "seedream_5p0_pro", "seedream_5p0_pro_u",
      "qwen_edit_2511_angles", "flux_2_lora_angles");
}

enum class CommonAudioModel : uint8_t { SunoMusic, SunoRemix, SunoSounds, SunoSample, SeedAudio1p0 };
constexpr auto words_of(CommonAudioModel) {
  return words("suno_music", "suno_remix", "suno_sounds", "suno_sample", "seed_audio_1p0");
}

// Hunyuan3d3Sketch has no counterpart in CommonModelType, so converting it there by word gives
// nullopt.
enum class CommonMeshModel : uint8_t {
  Hunyuan3d2p0, Hunyuan3d2p1, Hunyuan3d3, Hunyuan3d3Sketch, Hunyuan3d3p1Pro,
  Hunyuan3d3p1Rapid, Hunyuan3d3p1Part, Hunyuan3d3p1SmartTopology,
  Tripo3dH3p1, MeshyV6, Rodin2p5Fast,
};
constexpr auto words_of(CommonMeshModel) {
  return words(
      "hunyuan_3d_2p0", "hunyuan_3d_2p1", "hunyuan_3d_3", "hunyuan_3d_3_sketch", "hunyuan_3d_3p1_pro",
      "hunyuan_3d_3p1_rapid", "hunyuan_3d_3p1_part", "hunyuan_3d_3p1_topology",
      "tripo3d_h3p1", "meshy_v6", "rodin_2p5_fast");
}

enum class CommonSplatModel : uint8_t {
  Marble0p1Mini, Marble0p1Plus, Marble1p0, Marble1p0Draft, Marble1p1, Marble1p1Plus,
  TripoSplat,
};
constexpr auto words_of(CommonSplatModel) {
  return words(
      "marble_0p1_mini", "marble_0p1_plus", "marble_1p0", "marble_1p0_draft", "marble_1p1", "marble_1p1_plus",
      "triposplat");
}

// All models that a prompt or a job can name. get_model_class() relies on their order: image models come first, then
// those for video, audio, meshes and splats.
enum class CommonModelType : uint8_t {
  Flux1Dev, Flux1Schnell, FluxPro11, FluxPro11Ultra,
  GptImage1, GptImage1p5, GptImage2, GptImage2p5Flare, GptImage2p5Sunburst,
  GrokImagineImage, GrokImagineImageQuality,
  Midjourney7, Midjourney7Niji, Midjourney8,
  NanoBanana, NanoBanana2, NanoBananaPro,
  Seedream4, Seedream4p5, Seedream5Lite, Seedream5p0Pro, Seedream5p0ProUltra,
  QwenEdit2511Angles, Flux2LoraAngles,
  // These six aren't in CommonImageModel. Seededit3 has to stay the last image model, because
  // get_model_class() takes all values up to it as images; one added after it would count as a
  // video.
  FluxDevJuggernaut, FluxPro1, FluxProKontextMax, Gemini25Flash, Qwen, Seededit3,
  GrokVideo, GrokImagineVideo, GrokImagineVideo1p5,
  Flux3, Flux3Draft,
  Kling16Pro, Kling21Pro, Kling21Master, Kling2p5TurboPro, Kling2p6Pro,
  Kling3p0Standard, Kling3p0Pro,
  HappyHorse1p0, Wan3p0, Wan3p0Prime,
  MinimaxH3, MinimaxH3Turbo, MinimaxH3Ultra,
  Seedance10Lite, Seedance1p5Pro, Seedance2p0, Seedance2p0Fast, Seedance2p0BytePlus,
  Seedance2p0BytePlusFast, Seedance2p0Ultra, Seedance2p0UltraFast, Seedance2p0BytePlusUltra,
  Seedance2p0BytePlusUltraFast, Seedance2p0Mini, Seedance2p0BytePlusMini, Seedance2p0BytePlusUltraMini,
  Seedance2p5Preview, Seedance2p5, Seedance2p5Ultra,
  Sora2, Sora2Pro,
  Veo2, Veo3, Veo3Fast, Veo3p1, Veo3p1Fast, Veo3p1Lite,
  ViduQ3, ViduQ3Turbo, PreviewModel, PreviewModelFast,
  // These two aren't in CommonVideoModel. SwitchX closes the video group in the same way, so a
  // video model added after it would count as audio.
  Seedance1p0Pro, SwitchX,
  SunoMusic, SunoRemix, SunoSounds, SunoSample, SeedAudio1p0,
  Hunyuan3d2p0, Hunyuan3d2p1, Hunyuan3d3, Hunyuan3d3p1Pro, Hunyuan3d3p1Rapid,
  Hunyuan3d3p1Part, Hunyuan3d3p1SmartTopology, Tripo3dH3p1, MeshyV6, Rodin2p5Fast,
  Marble0p1Mini, Marble0p1Plus, Marble1p0, Marble1p0Draft, Marble1p1, Marble1p1Plus,
  TripoSplat,
};
// The parts have to follow the order of the values above: 30 words for images, 48 for video, 5 for
// audio, 10 for meshes and 7 for splats. The mesh words are written out instead of taken from
// CommonMeshModel, because that list has the extra "hunyuan_3d_3_sketch", which would shift the
// words after it.
constexpr auto words_of(CommonModelType) {
  return joined(
      words_of(CommonImageModel{}),
      words("flux_dev_juggernaut", "flux_pro_1", "flux_pro_kontext_max", "gemini_25_flash", "qwen", "seededit_3"),
      words_of(CommonVideoModel{}), words("seedance_1p0_pro", "switch_x"),
      words_of(CommonAudioModel{}),
      words("hunyuan_3d_2p0", "hunyuan_3d_2p1", "hunyuan_3d_3", "hunyuan_3d_3p1_pro", "hunyuan_3d_3p1_rapid",
            "hunyuan_3d_3p1_part", "hunyuan_3d_3p1_topology", "tripo3d_h3p1", "meshy_v6", "rodin_2p5_fast"),
      words_of(CommonSplatModel{}));
}
// The message says model_type, not the name of the enumeration.
inline std::string from_str_error(CommonModelType, std::string_view text) {
  return "invalid model_type: " + quoted_text(text);
}

// The words for the spatial classes begin with "3d", unlike "dimensional", "mesh" and "splat" in
// MediaFileClass, so converting between the two by word fails for them.
enum class CommonModelClass : uint8_t { Image, Video, Audio, AudioMusic, AudioVoice, Dimensional, Mesh, Splat };
constexpr auto words_of(CommonModelClass) {
  return words("image", "video", "audio", "audio_music", "audio_voice", "3d", "3d_mesh", "3d_splat");
}

// Returns the kind of medium that a model generates: Image, Video, Audio, Mesh or Splat.
CommonModelClass get_model_class(CommonModelType type);

// The model of an inference job. The named values are for older workers. After them come unnamed values, one for each
// CommonModelType, with the same word. Use from_common_model_type() to convert one.
enum class InferenceModelType : uint8_t { SadTalker, RerenderAVideo, ConvertFbxGltf, BvhToWorkflow, ComfyUi };
// The five named values are 0 to 4, so the value for a CommonModelType is its number plus 5:
// Flux1Dev, 0, becomes 5, and TripoSplat, 99, becomes 104. A further named value would shift them
// all.
constexpr auto words_of(InferenceModelType) {
  return joined(words("sad_talker", "rerender_a_video", "convert_fbx_gltf", "bvh_to_workflow", "comfy_ui"),
                words_of(CommonModelType{}));
}
// The unnamed values have no names to show, so the words stand in for the names of the whole
// enumeration.
constexpr auto names_of(InferenceModelType type) { return words_of(type); }
// Looks up the word and dereferences the result without a check. This holds because the words
// above include all those of CommonModelType.
InferenceModelType from_common_model_type(CommonModelType type);

enum class ModelCreator : uint8_t {
  Alibaba, Zentile, BlackForestLabs, Bytedance, Deemos, Fal, Google, Grok, Hailuo,
  Higgsfield, Kling, Krea, Meshy, Midjourney, OpenAi, OpenArt, Recraft, Replicate, Runway,
  Stability, Suno, Tencent, TensorArt, Tripo, Vidu, WorldLabs,
};
// OpenArt is "open_art" here but "openart" in GenerationProvider, so a conversion by word doesn't
// connect the two.
constexpr auto words_of(ModelCreator) {
  return words(
      "alibaba", "zentile", "black_forest_labs", "bytedance", "deemos", "fal", "google", "grok", "hailuo",
      "higgsfield", "kling", "krea", "meshy", "midjourney", "open_ai", "open_art", "recraft", "replicate", "runway",
      "stability", "suno", "tencent", "tensor_art", "tripo", "vidu", "world_labs");
}

// The service with which a medium was generated.
enum class GenerationProvider : uint8_t {
  Zentile, Fal, Grok, Midjourney, Sora, WorldLabs, Higgsfield, Krea, Leonardo, Magnific,
  OpenArt, Picsart, PixVerse, Runway,
};
constexpr auto words_of(GenerationProvider) {
  return words(
      "zentile", "fal", "grok", "midjourney", "sora", "world_labs", "higgsfield", "krea", "leonardo", "magnific",
      "openart", "picsart", "pixverse", "runway");
}
// Uses the words as names too, so OpenArt appears as "openart" where names are shown.
constexpr auto names_of(GenerationProvider provider) { return words_of(provider); }
inline std::string from_str_error(GenerationProvider, std::string_view text) {
  return fmt::format("Could not convert from string: {}", text);
}
