/*
 * Describes a job from several sides: its state, type, category, product, outside service, result
 * and reason of failure. Each side is an enumeration whose values are tied by position to the
 * texts that words_of() returns, and two of them also have their own message for text that isn't
 * one of their words. Where two enumerations overlap, their numbers differ, so a conversion has to
 * go through the words, as the one for older clients does. It finds nothing where the spellings
 * differ, which is the case for some related values here.
 */
#pragma once
// Inference and download jobs. The model of an inference job is in models.h.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class JobStatusPlus : uint8_t {
  // Failure and cancellation are spread over several values: CompleteFailure, AttemptFailed and
  // Dead are distinct, and so are the two cancellations. A test for one of them doesn't cover the
  // others.
  Pending, Started, CompleteSuccess, CompleteFailure, AttemptFailed, Dead, CancelledByUser,
  CancelledBySystem,
};
constexpr auto words_of(JobStatusPlus) {
  return words(
      "pending", "started", "complete_success", "complete_failure", "attempt_failed", "dead", "cancelled_by_user",
      "cancelled_by_system");
}
// The first parameter only selects the overload. The message says job_status instead of the name
// of the enumeration, and the rejected text goes through quoted_text() first.
inline std::string from_str_error(JobStatusPlus, std::string_view text) {
  return "invalid job_status: " + quoted_text(text);
}

// "bevy_to_workflow" is an old typo, which stored rows contain. The model type of these jobs is "bvh_to_workflow".
enum class InferenceJobType : uint8_t {
  // Unknown is an ordinary value far down the list, with number 28. A value-initialized
  // InferenceJobType is therefore FalQueue, not Unknown.
  FalQueue, GmicloudQueue, GrokApiQueue, Seedance2proQueue, Seedance2proCharacter,
  Seedance2proAltQueue, Seedance2proBpuQueue, ZentileMinimaxH3Turbo, ZentileMinimaxH3Ultra,
  BeebleQueue, WorldlabsQueue, VideoRender, LivePortrait, FaceFusion, GptSoVits, ComfyUi,
  StudioGen2, ImageGenApi, ConvertFbxGltf, MocapNet, F5Tts, RvcV2, SadTalker,
  SoVitsSvc, SeedVc, StableDiffusion, StyleTts2, Tacotron2, Unknown, BevyToWorkflow,
  RerenderAVideo,
};
// Two spellings need care: GptSoVits is "gpt_sovits" and StyleTts2 is "styletts2" here, while the
// words of InferenceJobProductCategory contain "gpt_so_vits" and "style_tts2". A word of one
// enumeration can't be built from a word of the other by adding a prefix.
constexpr auto words_of(InferenceJobType) {
  return words(
      "fal_queue", "gmicloud_queue", "grok_api_queue", "seedance2pro_queue", "seedance2pro_character",
      "seedance2pro_alt_queue", "seedance2pro_bpu_queue", "zentile_minimax_h3_turbo", "zentile_minimax_h3_ultra",
      "beeble_queue", "worldlabs_queue", "video_render", "live_portrait", "face_fusion", "gpt_sovits", "comfy_ui",
      "studio_gen2", "image_gen_api", "convert_fbx_gltf", "mocap_net", "f5_tts", "rvc_v2", "sad_talker",
      "so_vits_svc", "seed_vc", "stable_diffusion", "styletts2", "tacotron2", "unknown", "bevy_to_workflow",
      "rerender_a_video");
}

enum class InferenceCategory : uint8_t {
  // DeprecatedField is 0, so it is also what a value-initialized InferenceCategory holds.
  DeprecatedField, LipsyncAnimation, TextToSpeech, VoiceConversion, ImageGeneration,
  VideoGeneration, AudioGeneration, ObjectGeneration, SplatGeneration, CharacterGeneration,
  BackgroundRemoval, Mocap, Workflow, FormatConversion, LivePortrait, SeedVc, VideoFilter,
  ConvertBvhToWorkflow, F5Tts,
};
// "live_portrait", "seed_vc" and "f5_tts" are words of InferenceJobType too, so such a word alone
// doesn't tell which of the two enumerations it came from.
constexpr auto words_of(InferenceCategory) {
  return words(
      "deprecated_field", "lipsync_animation", "text_to_speech", "voice_conversion", "image_generation",
      "video_generation", "audio_generation", "object_generation", "splat_generation", "character_generation",
      "background_removal", "mocap", "workflow", "format_conversion", "live_portrait", "seed_vc", "video_filter",
      "convert_bvh_to_workflow", "f5_tts");
}

enum class InferenceJobProductCategory : uint8_t {
  // Similar names are separate products: VidLipsyncFaceFusion isn't VidFaceFusion, and
  // VidLivePortraitWebcam isn't VidLivePortrait. Alt and Bpu stand at the end here, but before
  // Queue in InferenceJobType.
  DownloadGptSoVits, ZentileMinimaxH3, FalImage, FalVideo, FalAudio, FalObject,
  FalBgRemoval, GmicloudVideo, GrokApiVideo, BeebleVideo, Seedance2proVideo,
  Seedance2proCharacter, Seedance2proImage, Seedance2proAudio, Seedance2proVideoAlt,
  Seedance2proVideoBpu, Seedance2proImageBpu, WorldlabsSplat, TtsGptSoVits, TtsF5,
  TtsStyleTts2, VidLipsyncSadTalker, VidLipsyncFaceFusion, VidLivePortrait,
  VidLivePortraitWebcam, VidStudio, VidStyleTransfer, VidFaceFusion,
};
constexpr auto words_of(InferenceJobProductCategory) {
  return words(
      "download_gpt_so_vits", "zentile_minimax_h3", "fal_image", "fal_video", "fal_audio", "fal_object",
      "fal_bg_removal", "gmicloud_video", "grok_api_video", "beeble_video", "seedance2pro_video",
      "seedance2pro_character", "seedance2pro_image", "seedance2pro_audio", "seedance2pro_video_alt",
      "seedance2pro_video_bpu", "seedance2pro_image_bpu", "worldlabs_splat", "tts_gpt_so_vits", "tts_f5",
      "tts_style_tts2", "vid_lipsync_sad_talker", "vid_lipsync_face_fusion", "vid_live_portrait",
      "vid_live_portrait_webcam", "vid_studio", "vid_style_transfer", "vid_face_fusion");
}

enum class InferenceJobExternalThirdParty : uint8_t {
  Beeble, Fal, Gmicloud, GrokApi, Seedance2pro, Seedance2proAlt, Seedance2proBpu, WorldLabs,
};
// WorldLabs is "worldlabs" here but "world_labs" in ModelCreator and GenerationProvider, so a
// conversion by word finds no match between them.
constexpr auto words_of(InferenceJobExternalThirdParty) {
  return words(
      "beeble", "fal", "gmicloud", "grok_api", "seedance2pro", "seedance2pro_alt", "seedance2pro_bpu", "worldlabs");
}

enum class InferenceInputSourceTokenType : uint8_t { MediaFile, MediaUpload };
constexpr auto words_of(InferenceInputSourceTokenType) { return words("media_file", "media_upload"); }

// TextToSpeech and VoiceConversion share their words with InferenceCategory but not their numbers:
// TextToSpeech is 1 here and 2 there, so a cast would give the wrong value.
enum class InferenceResultType : uint8_t {
  MediaFile, TextToSpeech, VoiceConversion, ZsVoiceEmbedding, UploadModel, Character,
};
constexpr auto words_of(InferenceResultType) {
  return words(
      "media_file", "text_to_speech", "voice_conversion", "zs_voice_embedding", "upload_model", "character");
}

// The reason why a job failed, as clients see it.
enum class FrontendFailureCategory : uint8_t {
  // Blocked content has specific and general values: RuleBansUserImage, RuleBansUserImageWithFaces
  // and RuleBansUserTextPrompt stand beside RuleBansUserContent, and generated video and audio
  // beside RuleBansGeneratedContent. Code that treats them alike has to name each of them.
  FaceNotDetected, NoForegroundSubjectDetected, FormatNotSupported, KeepAliveElapsed,
  NotYetImplemented, RetryableWorkerError, ModelRulesViolation, RuleBansUserImage,
  RuleBansUserImageWithFaces, RuleBansUserTextPrompt, RuleBansUserContent,
  RuleBansGeneratedVideo, RuleBansGeneratedAudio, RuleBansGeneratedContent, FilesizeTooLarge,
  ImageDimensionsTooSmall, ImageDimensionsTooLarge, GenerationFailed,
};
constexpr auto words_of(FrontendFailureCategory) {
  return words(
      "face_not_detected", "no_foreground_subject_detected", "format_not_supported", "keep_alive_elapsed",
      "not_yet_implemented", "retryable_worker_error", "model_rules_violation", "rule_bans_user_image",
      "rule_bans_user_image_with_faces", "rule_bans_user_text_prompt", "rule_bans_user_content",
      "rule_bans_generated_video", "rule_bans_generated_audio", "rule_bans_generated_content", "filesize_too_large",
      "image_dimensions_too_small", "image_dimensions_too_large", "generation_failed");
}

// The failure categories that clients of the older job endpoints know. To convert a FrontendFailureCategory, call
// same_word<FrontendFailureCategoryForOldClients>(), which returns nullopt if these clients don't know it.
enum class FrontendFailureCategoryForOldClients : uint8_t {
  // The numbers don't agree with FrontendFailureCategory, so a cast would report a wrong reason:
  // FormatNotSupported is 2 there, and 2 is NotYetImplemented here. The conversion by word gives
  // nullopt for it instead.
  FaceNotDetected, KeepAliveElapsed, NotYetImplemented, RetryableWorkerError,
};
// These words have to stay spelled as in FrontendFailureCategory. If one changed in only one of
// the lists, its category would convert to nullopt.
constexpr auto words_of(FrontendFailureCategoryForOldClients) {
  return words(
      "face_not_detected", "keep_alive_elapsed", "not_yet_implemented", "retryable_worker_error");
}

enum class GenericDownloadType : uint8_t {
  Hifigan, HifiganRocketVc, HifiganSoVitsSvc, RocketVc, RvcV2, SoVitsSvc, Tacotron2,
  Vits,
};
constexpr auto words_of(GenericDownloadType) {
  return words(
      "hifigan", "hifigan_rocket_vc", "hifigan_so_vits_svc", "rocket_vc", "rvc_v2", "so_vits_svc", "tacotron2",
      "vits");
}

// The kinds of items that are numbered separately for each user.
enum class IdCategory : uint8_t {
  // Because the numbering is separate, a number identifies an item only together with its user and
  // its IdCategory: one user can have both a MediaFile 7 and a Workflow 7.
  MediaFile, LipsyncAnimation, FaceFusion, VideoFilter, LivePortrait, StudioRender, Mocap,
  Workflow, TtsResult, VoiceConversion, ZsTtsResult, ZsDataset, ZsVoice, ModelWeights,
  FileUpload,
};
constexpr auto words_of(IdCategory) {
  return words(
      "media_file", "lipsync_animation", "face_fusion", "video_filter", "live_portrait", "studio_render", "mocap",
      "workflow", "tts_result", "voice_conversion", "zs_tts_result", "zs_dataset", "zs_voice", "model_weights",
      "file_upload");
}

enum class StyleTransferName : uint8_t {
  Anime2_5d, Anime2dFlat, Cartoon3d, ComicBook, AnimeGhibli, InkPunk, InkSplash,
  InkBwStyle, JojoStyle, PaperOrigami, PixelArt, PopArt, Realistic1, Realistic2,
  AnimeRetroNeon, AnimeStandard, Ossuvane, Simpsons, Carnage, PastelCuteAnime, BloomLighting,
  Horror25d, Creepy, CreepyVhs, TrailCamFootage, OldBlackWhiteMovie, HorrorNoirBlackWhite,
  TechnoNoirBlackWhite, BlackWhite20s, CyberpunkAnime, Dragonball, RealisticMatrix,
  RealisticCyberpunk, Dreamer,
};
// The word of Horror25d is "25d_horror". A C++ identifier can't begin with a digit, so the name
// has its parts the other way round.
constexpr auto words_of(StyleTransferName) {
  return words(
      "anime_2_5d", "anime_2d_flat", "cartoon_3d", "comic_book", "anime_ghibli", "ink_punk", "ink_splash",
      "ink_bw_style", "jojo_style", "paper_origami", "pixel_art", "pop_art", "realistic_1", "realistic_2",
      "anime_retro_neon", "anime_standard", "ossuvane", "simpsons", "carnage", "pastel_cute_anime", "bloom_lighting",
      "25d_horror", "creepy", "creepy_vhs", "trail_cam_footage", "old_black_white_movie", "horror_noir_black_white",
      "techno_noir_black_white", "black_white_20s", "cyberpunk_anime", "dragonball", "realistic_matrix",
      "realistic_cyberpunk", "dreamer");
}
// Unlike the message for JobStatusPlus, this one gives the name of the enumeration and inserts the
// text as it is, without quoted_text().
inline std::string from_str_error(StyleTransferName, std::string_view text) {
  return fmt::format("Unknown StyleTransferName: {}", text);
}
