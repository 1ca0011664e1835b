// The tokens in these requests are passed on unchecked, because the workers look them up.
#include "lib/log/log.h"
#include "lib/optional/booleans.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace mysql_queries;

namespace {

// ---- a talking face ----

constexpr LegacyJobKind face_animation{
    .job_type = InferenceJobType::SadTalker,
    .inference_category = InferenceCategory::LipsyncAnimation,
    .category_of_arguments = InferenceCategoryAbbreviated::LipsyncAnimation,
    .model_type = InferenceModelType::SadTalker,
    .product_category = InferenceJobProductCategory::VidLipsyncSadTalker,
    .requires_keepalive = &Plan::requires_keepalive_for_lipsync,
    .announcement = "Creating lipsync animation job record...",
};

// If there are several tokens, the first one is used.
struct AudioSource {
  std::optional<MediaFileToken> maybe_media_file_token;
  std::optional<MediaUploadToken> maybe_media_upload_token;
  std::optional<TtsResultToken> maybe_tts_result_token;
  std::optional<VoiceConversionResultToken> maybe_voice_conversion_result_token;
};

struct ImageSource {
  std::optional<MediaFileToken> maybe_media_file_token;
  std::optional<MediaUploadToken> maybe_media_upload_token;
};

// Tests the tokens in the order of the fields: a request with both an upload token and a TTS
// result token uses the upload. Without a token, the caller gets a 400 that names the audio
// source.
Result<LipsyncAnimationAudioSource, CommonWebError> chosen(const AudioSource& source) {
  if (source.maybe_media_file_token) return *source.maybe_media_file_token;
  if (source.maybe_media_upload_token) return *source.maybe_media_upload_token;
  if (source.maybe_tts_result_token) return *source.maybe_tts_result_token;
  if (source.maybe_voice_conversion_result_token) return *source.maybe_voice_conversion_result_token;
  return fail(CommonWebError::bad_input("audio source not fully specified"));
}

// Works like the overload for audio, but an image can only come from a media file or an upload.
Result<VisualSource, CommonWebError> chosen(const ImageSource& source) {
  if (source.maybe_media_file_token) return *source.maybe_media_file_token;
  if (source.maybe_media_upload_token) return *source.maybe_media_upload_token;
  return fail(CommonWebError::bad_input("image source not fully specified"));
}

enum class FrameSize : uint8_t { TwitterLandscape, TwitterPortrait, TwitterSquare };
// The words stand in the order of the enumerators, so a new size has to be added at the same
// position in both lists.
constexpr auto words_of(FrameSize) { return words("twitter_landscape", "twitter_portrait", "twitter_square"); }

struct EnqueueFaceAnimationRequest {
  std::string uuid_idempotency_token;
  AudioSource audio_source;
  ImageSource image_source;
  std::optional<Visibility> creator_set_visibility;
  std::optional<FrameSize> dimensions;
  std::optional<bool> make_still, disable_face_enhancement, remove_watermark;
};

// Begins the job, translates the request into the worker's arguments, enqueues them, and then
// announces the job. Each TRY returns its error at once, so a request without an audio or image
// source never reaches the queue.
Enqueued<SimpleWebError> enqueue_face_animation(Call& call, EnqueueFaceAnimationRequest request) {
  auto job =
      TRY(begin_legacy_job(call, face_animation, request.uuid_idempotency_token, request.creator_set_visibility));
  LipsyncArgs arguments;
  arguments.a = TRY(chosen(request.audio_source));
  arguments.i = TRY(chosen(request.image_source));
  // The enhancer is on unless the request explicitly says true: both false and a missing value
  // compare unequal to true and select it.
  if (request.disable_face_enhancement != true) arguments.f.emplace(FaceEnhancer::G);
  arguments.s = optional_false_to_none(request.make_still);
  // If the plan doesn't include this, the wish is dropped without an error, and the job still
  // runs.
  if (job.plan.can_remove_lipsync_watermark) arguments.m = optional_false_to_none(request.remove_watermark);
  auto size = request.dimensions.value_or(FrameSize::TwitterLandscape);
  // Only the long side is 1280: landscape gives 1280 x 720, portrait 720 x 1280, and square
  // matches neither comparison and gives 720 x 720. A missing size counts as landscape.
  arguments.w.emplace(size == FrameSize::TwitterLandscape ? 1280 : 720);
  arguments.h.emplace(size == FrameSize::TwitterPortrait ? 1280 : 720);

  auto enqueued = TRY(enqueue_legacy_job(call, job, arguments));
  // The event needs the token of the enqueued job, so it can't be published earlier. By then the
  // job exists, which is why a failure here is only logged and the caller still gets the job. For
  // an anonymous creator, the target user stays empty.
  auto published = publish_firehose_event(
      call.server.mysql, {.event_type = FirehoseEventType::LipsyncAnimationStarted,
                          .maybe_target_user_token =
                              job.row.maybe_creator_user_token.transform([](const auto& token) { return token.text; }),
                          .maybe_target_entity_token = enqueued.inference_job_token.text,
                          .maybe_created_entity_token = enqueued.inference_job_token.text});
  if (!published) log_warn("error publishing event: {}", published.error().display());
  return enqueued;
}

// ---- a video redrawn by an image model ----

constexpr LegacyJobKind rerender_animation{
    .job_type = InferenceJobType::RerenderAVideo,
    .inference_category = InferenceCategory::VideoFilter,
    .category_of_arguments = InferenceCategoryAbbreviated::VideoFilter,
    .model_type = InferenceModelType::RerenderAVideo,
    .requires_keepalive = &Plan::requires_keepalive_for_video_filters,
    .announcement = "Creating rerender animation job record...",
};

struct EnqueueRerenderAnimationRequest {
  std::string uuid_idempotency_token;
  std::optional<std::string> prompt, a_prompt, n_prompt;
  // The video and both models have the same token type, so the compiler won't notice if two of
  // them are mixed up.
  std::optional<MediaFileToken> video_source, sd_model_token, lora_model_token;
  std::optional<int32_t> seed;
  std::optional<Visibility> creator_set_visibility;
};

// Only the video and the base model are required, and they are checked before the arguments are
// built, because both are dereferenced there. The LoRA model, the prompts and the seed are passed
// on as they came, so a missing one stays empty for the worker.
Enqueued<SimpleWebError> enqueue_rerender_animation(Call& call, EnqueueRerenderAnimationRequest request) {
  auto job =
      TRY(begin_legacy_job(call, rerender_animation, request.uuid_idempotency_token, request.creator_set_visibility));
  if (!request.video_source) return fail(CommonWebError::bad_input("video source not fully specified"));
  if (!request.sd_model_token) return fail(CommonWebError::bad_input("sd model not fully specified"));
  RerenderArgs arguments{.vs = *request.video_source, .sd = *request.sd_model_token};
  arguments.lora = request.lora_model_token;
  arguments.p = request.prompt;
  arguments.ap = request.a_prompt;
  arguments.np = request.n_prompt;
  arguments.se = request.seed;
  return enqueue_legacy_job(call, job, arguments);
}

}  // namespace

// Only the handlers are visible outside; the functions they pass to answer are in the unnamed
// namespace.
http::Response enqueue_face_animation_handler(Call& call) { return answer(call, enqueue_face_animation); }
http::Response enqueue_rerender_animation_handler(Call& call) { return answer(call, enqueue_rerender_animation); }
