#pragma once
// The arguments that a job's row stores as JSON, for its worker and for readers of its status. Stored rows and workers
// outside this system rely on the keys, on their order and on what is left out. Fields have the names of their keys.
// Fields without a comment are only passed on to the worker.
#include <map>

#include "lib/reflect/type.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

using reflect::OmitEmpty;

// The watermark that a worker draws: the voice site's, the platform's or none.
enum class WatermarkType : uint8_t { Murmela, Lumora, None };
constexpr auto words_of(WatermarkType) { return words("m", "l", "n"); }

// ---- animated faces ----

enum class FaceEnhancer : uint8_t { G, R };
constexpr auto words_of(FaceEnhancer) { return words("G", "R"); }
enum class Preprocess : uint8_t { C, EC, F, EF };
constexpr auto words_of(Preprocess) { return words("C", "EC", "F", "EF"); }

// Results of the older voice models.
using TtsResultToken = Token<"TtsResultToken", "TR:", 29>;
using VoiceConversionResultToken = Token<"VoiceConversionResultToken", "", 0>;

struct LipsyncAnimationAudioSource
    : std::variant<MediaFileToken, MediaUploadToken, TtsResultToken, VoiceConversionResultToken> {
  using variant::variant;
  static constexpr auto tags = words("F", "U", "T", "V");
};

// An image or a video.
struct VisualSource : std::variant<MediaFileToken, MediaUploadToken> {
  using variant::variant;
  static constexpr auto tags = words("F", "U");
};

struct LipsyncArgs {
  OmitEmpty<LipsyncAnimationAudioSource> a;
  OmitEmpty<VisualSource> i;
  OmitEmpty<FaceEnhancer> f;
  OmitEmpty<uint8_t> y;
  OmitEmpty<Preprocess> p;
  OmitEmpty<bool> s;      // keep the head still
  OmitEmpty<bool> m;      // remove the watermark
  OmitEmpty<uint32_t> w;  // of the result, in pixels
  OmitEmpty<uint32_t> h;
};

struct CropDimensions {
  uint32_t x, y, h, w;
};

struct FaceFusionPayload {
  OmitEmpty<MediaFileToken> a;  // the speech
  OmitEmpty<MediaFileToken> i;  // the image or video that shows the face
  OmitEmpty<CropDimensions> c;
  OmitEmpty<WatermarkType> w;
  OmitEmpty<uint64_t> sp;
};

struct LivePortraitPayload {
  OmitEmpty<MediaFileToken> p;  // the portrait
  OmitEmpty<MediaFileToken> d;  // the video whose face drives it
  OmitEmpty<CropDimensions> c;
  OmitEmpty<bool> rm;
  OmitEmpty<WatermarkType> w;
  OmitEmpty<bool> wc;  // recorded with a webcam
  OmitEmpty<uint64_t> sp;
};

// ---- voices ----

struct TTSArgs {
  OmitEmpty<std::string> vt, dt;
};

enum class FundamentalFrequencyMethodForJob : uint8_t { R, C, D, H };
constexpr auto words_of(FundamentalFrequencyMethodForJob) { return words("r", "c", "d", "h"); }

struct VoiceConversionArgs {
  OmitEmpty<bool> a;
  OmitEmpty<FundamentalFrequencyMethodForJob> fm;
  OmitEmpty<int32_t> t;
};

// A voice model that the worker downloads from the job's download URL.
struct GptSovitsPayload {
  OmitEmpty<std::string> ti;  // title
  OmitEmpty<std::string> de;  // description
  OmitEmpty<Visibility> cv;
  OmitEmpty<bool> a;
};

struct F5TTSPayload {};

struct SeedVcPayload {
  OmitEmpty<MediaFileToken> r;
};

// ---- workflows ----

enum class WorkflowType : uint8_t { Studio, VideoStyleTransfer };
constexpr auto words_of(WorkflowType) { return words("s", "vst"); }

// A new value in a workflow's configuration. Its type follows from the JSON value. All numbers are read as float.
struct NewValue : std::variant<std::string, float, int32_t, bool> {
  using variant::variant;
  void write_json(json::Writer& writer) const;
  bool read_json(json::Reader& reader);
};

struct WorkflowArgs {
  OmitEmpty<WorkflowType> w;
  OmitEmpty<MediaFileToken> lora;
  OmitEmpty<MediaFileToken> workflow_config;
  OmitEmpty<std::map<std::string, NewValue>> json_modifications;
  OmitEmpty<MediaFileToken> in;  // the input, and its depth, normals and outlines
  OmitEmpty<MediaFileToken> df;
  OmitEmpty<MediaFileToken> nf;
  OmitEmpty<MediaFileToken> of;
  OmitEmpty<MediaFileToken> gi;  // image prompt for the whole video
  OmitEmpty<std::string> out;    // output path
  OmitEmpty<std::string> gd;     // Google Drive link
  OmitEmpty<std::string> ti;     // title
  OmitEmpty<std::string> de;     // description
  OmitEmpty<std::string> ch;     // commit hash
  OmitEmpty<Visibility> cv;
  OmitEmpty<uint32_t> ts;  // trim start and end, in seconds
  OmitEmpty<uint32_t> te;
  OmitEmpty<uint32_t> tf;  // frames per second
  OmitEmpty<StyleTransferName> sn;
  OmitEmpty<uint64_t> tsm;  // trim start and end, in milliseconds
  OmitEmpty<uint64_t> tem;
  OmitEmpty<std::string> pp;  // positive, negative and travel prompt
  OmitEmpty<std::string> np;
  OmitEmpty<std::string> tp;
  OmitEmpty<bool> el;  // sync the lips; the same as `le`
  OmitEmpty<bool> rm;  // remove the watermark
  OmitEmpty<WatermarkType> wt;
  OmitEmpty<bool> pa;
  OmitEmpty<bool> sv;      // skip processing the video
  OmitEmpty<uint64_t> sp;  // sleep for this many milliseconds
  OmitEmpty<bool> fd;      // face detailer
  OmitEmpty<bool> up;      // upscaler
  OmitEmpty<bool> le;
  OmitEmpty<bool> dl;     // disable LCM
  OmitEmpty<bool> uc;     // cinematic
  OmitEmpty<bool> uv;     // CogVideo
  OmitEmpty<float> s;     // strength
  OmitEmpty<uint8_t> fs;  // frame skip
  OmitEmpty<bool> fp;
};

struct RenderEngineSceneToVideoArgs {
  OmitEmpty<std::string> c;  // camera movement: "static", "orbit", "pan" or "zoom"
  OmitEmpty<float> s;        // its speed
  OmitEmpty<std::string> b;  // the skybox
};

// ---- images and videos ----

struct RerenderArgs {
  OmitEmpty<VisualSource> vs;
  OmitEmpty<MediaFileToken> sd;  // model weights
  OmitEmpty<MediaFileToken> lora;
  OmitEmpty<std::string> p;  // prompt, added and negative prompt
  OmitEmpty<std::string> ap;
  OmitEmpty<std::string> np;
  OmitEmpty<int32_t> se;  // seed
};

struct StableDiffusionArgs {
  OmitEmpty<MediaFileToken> sd, lm;
  OmitEmpty<uint32_t> w, h;
  OmitEmpty<std::string> s, p, np;
  OmitEmpty<int64_t> se;
  OmitEmpty<std::string> mu;
  OmitEmpty<uint32_t> cf;
  OmitEmpty<std::string> lu;
  OmitEmpty<uint32_t> sa;
  std::optional<uint32_t> bc;
  std::string t;
  OmitEmpty<std::string> de, na;
  OmitEmpty<uint32_t> ve;
};

struct SoraImageGenArgs {
  OmitEmpty<std::string> p;
  std::optional<MediaFileToken> sm;
  OmitEmpty<std::vector<MediaFileToken>> mf;
  OmitEmpty<uint32_t> sa;
  OmitEmpty<std::vector<std::string>> su;
  OmitEmpty<std::string> st;
};

struct StudioGen2Payload {
  OmitEmpty<MediaFileToken> i, v;
  OmitEmpty<WatermarkType> wt;
  OmitEmpty<Visibility> cv;
  OmitEmpty<uint64_t> sm, ow, oh, fp, mf, rnd, td;
  OmitEmpty<bool> ski;
  OmitEmpty<uint64_t> tw, th;
};

struct MocapArgs {
  OmitEmpty<VisualSource> vs;
  OmitEmpty<float> ik1;
  OmitEmpty<int32_t> ik2, ik3;
  OmitEmpty<float> sm1, sm2;
  OmitEmpty<int32_t> si1, si2;
};

// ---- the arguments of any job ----

enum class InferenceCategoryAbbreviated : uint8_t {
  LipsyncAnimation,
  TextToSpeech,
  VoiceConversion,
  VideoFilter,
  ImageGeneration,
  Mocap,
  Workflow,
  LivePortrait,
  FaceFusion,
  FormatConversion,
  ConvertBvhToWorkflow,
  GptSovits,
  F5Tts,
  SeedVc,
};
constexpr auto words_of(InferenceCategoryAbbreviated) {
  return words("la", "tts", "vc", "vf", "ig", "mc", "wf", "lp", "ff", "fc", "bw", "gs", "ft", "sv");
}
constexpr auto older_json_words_of(InferenceCategoryAbbreviated) {
  using enum InferenceCategoryAbbreviated;
  return std::array<reflect::OlderWord, 14>{{{"lipsync_animation", LipsyncAnimation},
                                             {"text_to_speech", TextToSpeech},
                                             {"voice_conversion", VoiceConversion},
                                             {"video_filter", VideoFilter},
                                             {"image_generation", ImageGeneration},
                                             {"mocap", Mocap},
                                             {"workflow", Workflow},
                                             {"live_portrait", LivePortrait},
                                             {"face_fusion", FaceFusion},
                                             {"format_conversion", FormatConversion},
                                             {"convert_bvh_to_workflow", ConvertBvhToWorkflow},
                                             {"gpt_sovits", GptSovits},
                                             {"f5_tts", F5Tts},
                                             {"seed_vc", SeedVc}}};
}

struct PolymorphicInferenceArgs
    : std::variant<LipsyncArgs, TTSArgs, VoiceConversionArgs, RerenderArgs, StableDiffusionArgs, SoraImageGenArgs,
                   MocapArgs, WorkflowArgs, StudioGen2Payload, LivePortraitPayload, FaceFusionPayload,
                   RenderEngineSceneToVideoArgs, GptSovitsPayload, F5TTSPayload, SeedVcPayload> {
  using variant::variant;
  static constexpr auto tags =
      words("La", "Tts", "Vc", "Rr", "Ig", "Sg", "Mc", "Cu", "S2", "Lp", "Ff", "Es", "Gs", "Ft", "Sv");
};

struct GenericInferenceArgs {
  std::optional<InferenceCategoryAbbreviated> cat;
  OmitEmpty<PolymorphicInferenceArgs> args;
  static constexpr reflect::Spelling spellings[] = {{"cat", "cat", "inference_category"}};

  // Returns the arguments if they are of type T, or null.
  template <class T>
  const T* get() const {
    return args ? std::get_if<T>(&*args) : nullptr;
  }
};

}  // namespace mysql_queries
