/*
 * Classifies stored media files by format, broad class, use in the engine and origin, and older
 * uploads by type and source. The format is the centre: two functions find it from a MIME type or
 * a file name, and to_media_class() derives the class from it. The file name lookup searches the
 * words of MediaFileType, so these serve both as text forms and as accepted extensions.
 */
#pragma once
// Media files and where they come from, and the older media uploads.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class MediaFileClass : uint8_t { Unknown, Audio, Image, Video, Dimensional, Mesh, Splat, Project };
// Unknown is 0, so a value-initialized class is Unknown. to_media_class() never returns it.
constexpr auto words_of(MediaFileClass) {
  return words("unknown", "audio", "image", "video", "dimensional", "mesh", "splat", "project");
}

// Audio, Image and Video are for files whose exact format wasn't recorded.
enum class MediaFileType : uint8_t {
  Audio, Image, Video, Bvh, Fbx, Obj, Ply, Glb, Gltf, Spz, SceneRon, SceneJson,
  MoodJson, TimelineJson, EditorJson, Pmd, Vmd, Pmx, Csv, Jpg, Png, Gif, Mp4, Wav,
  Mp3, Webp, Webm, Mov, Opus, Ogg, Aac, M4a, Flac, Json,
};
// Changing a word here also changes which extension try_from_filename_or_extension() accepts.
// "jpeg" has no word and is handled there.
constexpr auto words_of(MediaFileType) {
  return words(
      "audio", "image", "video", "bvh", "fbx", "obj", "ply", "glb", "gltf", "spz", "scene_ron", "scene_json",
      "mood_json", "timeline_json", "editor_json", "pmd", "vmd", "pmx", "csv", "jpg", "png", "gif", "mp4", "wav",
      "mp3", "webp", "webm", "mov", "opus", "ogg", "aac", "m4a", "flac", "json");
}
// Requires an exact match. Returns nullopt for types that are not stored as media files.
std::optional<MediaFileType> try_from_mime_type(std::string_view mime_type);
// Accepts a file name or just an extension: both "cat.PNG" and "png" are Png.
std::optional<MediaFileType> try_from_filename_or_extension(std::string_view text);
// Never fails: Bvh gives Dimensional, Glb gives Mesh, Ply gives Splat, and what has no class of
// its own, such as Json, gives Project. A new type also becomes Project until it gets a case.
MediaFileClass to_media_class(MediaFileType type);

enum class MediaFileProjectType : uint8_t { Scene3d, MoodBoard, Workflow, VideoTimeline, Editor2d };
constexpr auto words_of(MediaFileProjectType) {
  return words("scene_3d", "mood_board", "workflow", "video_timeline", "editor_2d");
}

enum class MediaFileEngineCategory : uint8_t {
  Scene, Character, Creature, Animation, Expression, Location, SetDressing, Object, Skybox,
  ImagePlane, VideoPlane,
};
constexpr auto words_of(MediaFileEngineCategory) {
  return words(
      "scene", "character", "creature", "animation", "expression", "location", "set_dressing", "object", "skybox",
      "image_plane", "video_plane");
}

enum class MediaFileAnimationType : uint8_t {
  // Apart from ArKit itself, each source is followed by its ArKit variant, which is a separate
  // value: Mixamo is 3 and MixamoArKit is 4.
  ArKit, MikuMikuDance, MikuMikuDanceArKit, Mixamo, MixamoArKit, MocapNet,
  MocapNetArKit, MoveAi, MoveAiArKit, Rigify, RigifyArKit, Rokoko, RokokoArKit,
};
constexpr auto words_of(MediaFileAnimationType) {
  return words(
      "ar_kit", "miku_miku_dance", "miku_miku_dance_ar_kit", "mixamo", "mixamo_ar_kit", "mocap_net",
      "mocap_net_ar_kit", "move_ai", "move_ai_ar_kit", "rigify", "rigify_ar_kit", "rokoko", "rokoko_ar_kit");
}

enum class MediaFileOriginCategory : uint8_t {
  Inference, InferenceThirdParty, Processed, Upload, DeviceApi, Studio, LumoraEngine,
};
// InferenceThirdParty is "inference3rd", which can't be derived from the name of the value.
constexpr auto words_of(MediaFileOriginCategory) {
  return words(
      "inference", "inference3rd", "processed", "upload", "device_api", "studio", "lumora_engine");
}

enum class MediaFileOriginProductCategory : uint8_t {
  Unknown, FaceAnimator, FaceFusion, FaceMirror, Vst, ImageStudio, Studio, Tts,
  VoiceConversion, ZsVoice, Mocap, ImageGen, VideoGen, VideoEdit, WorldGen, VideoFilter,
  Workflow,
};
// "studio" and "image_studio" are different products, and "studio" is also a word of
// MediaFileOriginCategory and MediaFileOriginModelType.
constexpr auto words_of(MediaFileOriginProductCategory) {
  return words(
      "unknown", "face_animator", "face_fusion", "face_mirror", "vst", "image_studio", "studio", "tts",
      "voice_conversion", "zs_voice", "mocap", "image_gen", "video_gen", "video_edit", "world_gen", "video_filter",
      "workflow");
}

enum class MediaFileOriginModelType : uint8_t {
  FaceFusion, F5Tts, LivePortrait, RvcV2, SadTalker, SoVitsSvc, Tacotron2, MocapNet,
  SeedVc, StyleTts2, StableDiffusion1_5, GptSoVits, Studio, StudioIg, Vst, ComfyUi,
  VallEX, Rerender,
};
// Some words differ from those for the same names elsewhere: GptSoVits is "gpt_sovits" here but
// "gpt_so_vits" in WeightsType.
constexpr auto words_of(MediaFileOriginModelType) {
  return words(
      "face_fusion", "f5_tts", "live_portrait", "rvc_v2", "sad_talker", "so_vits_svc", "tacotron2", "mocap_net",
      "seed_vc", "styletts2", "stable_diffusion_1_5", "gpt_sovits", "studio", "studio_ig", "vst", "comfy_ui",
      "vall_e_x", "rerender");
}

enum class MediaUploadType : uint8_t { Audio, Image, Video, Binary };
constexpr auto words_of(MediaUploadType) { return words("audio", "image", "video", "binary"); }

// Unknown comes last here, so a value-initialized source is DeviceApi.
enum class MediaUploadSource : uint8_t { DeviceApi, File, Unknown };
constexpr auto words_of(MediaUploadSource) { return words("device_api", "file", "unknown"); }
