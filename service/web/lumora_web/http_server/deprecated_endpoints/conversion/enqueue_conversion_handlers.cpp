// Jobs that convert files for the studio. Their results are always public.
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"

using mysql_queries::InferenceCategoryAbbreviated;

namespace {

// ---- FBX to glTF ----

constexpr LegacyJobKind fbx_to_gltf{
    .access = LegacyJobAccess::Studio,
    .job_type = InferenceJobType::ConvertFbxGltf,
    .inference_category = InferenceCategory::FormatConversion,
    .category_of_arguments = InferenceCategoryAbbreviated::FormatConversion,
    .model_type = InferenceModelType::ConvertFbxGltf,
    .requires_keepalive = true,
};

struct EnqueueFbxToGltfRequest {
  std::string uuid_idempotency_token, media_file_token;
};

// Admission and rate limiting come before the check of the media file, so a caller who isn't
// admitted gets that error even if the token is empty. Nothing is stored until the last call, so a
// request refused for its empty token leaves no job behind. The job has no arguments besides its
// source file.
Enqueued<SimpleWebError> enqueue_fbx_to_gltf(Call& call, EnqueueFbxToGltfRequest request) {
  auto job = TRY(begin_legacy_job(call, fbx_to_gltf, request.uuid_idempotency_token, Visibility::Public));
  if (request.media_file_token.empty()) return fail(CommonWebError::bad_input("media_file_token is empty"));
  job.row.maybe_input_source_token = request.media_file_token;
  return enqueue_legacy_job(call, job, std::nullopt);
}

// ---- a scene or a motion to a video ----

constexpr LegacyJobKind scene_to_video{
    .access = LegacyJobAccess::Studio,
    .job_type = InferenceJobType::BevyToWorkflow,
    .inference_category = InferenceCategory::ConvertBvhToWorkflow,
    .category_of_arguments = InferenceCategoryAbbreviated::ConvertBvhToWorkflow,
    .model_type = InferenceModelType::BvhToWorkflow,
    .requires_keepalive = true,
};

// The words are matched to these values by position, so both lists must keep the same order.
enum class CameraMotion : uint8_t { Static, Orbit, Pan, Zoom };
constexpr auto words_of(CameraMotion) { return words("static", "orbit", "pan", "zoom"); }

struct EnqueueBvhToWorkflowRequest {
  std::string uuid_idempotency_token, media_file_token;
  // These three settings are optional and independent of each other.
  std::optional<CameraMotion> camera;
  std::optional<float> camera_speed;
  std::optional<std::string> skybox;
};

// Unlike the FBX endpoint, this one checks both tokens before it starts the job, so a blank token
// is refused before admission and rate limiting.
Enqueued<SimpleWebError> enqueue_render_engine_scene_to_video(Call& call, EnqueueBvhToWorkflowRequest request) {
  // Trimming serves only this test: a token of spaces counts as empty, but a token with spaces
  // around it is stored as it was sent.
  if (trim(request.media_file_token).empty()) return fail(CommonWebError::bad_input("token is empty"));
  if (trim(request.uuid_idempotency_token).empty())
    return fail(CommonWebError::bad_input("idempotency token is empty"));
  auto job = TRY(begin_legacy_job(call, scene_to_video, request.uuid_idempotency_token, Visibility::Public));
  job.row.maybe_input_source_token = request.media_file_token;
  job.row.maybe_input_source_token_type = InferenceInputSourceTokenType::MediaFile;
  // If no setting was given, the job is stored without arguments instead of with an empty set of
  // them. One setting is enough to store them.
  if (!request.camera && !request.camera_speed && !request.skybox) return enqueue_legacy_job(call, job, std::nullopt);
  mysql_queries::RenderEngineSceneToVideoArgs arguments;
  // The camera motion is stored as its word: Orbit becomes "orbit".
  if (request.camera) arguments.c = to_str(*request.camera);
  arguments.s = request.camera_speed;
  arguments.b = request.skybox;
  return enqueue_legacy_job(call, job, arguments);
}

}  // namespace

http::Response enqueue_fbx_to_gltf_handler(Call& call) { return answer(call, enqueue_fbx_to_gltf); }
http::Response enqueue_render_engine_scene_to_video_handler(Call& call) {
  return answer(call, enqueue_render_engine_scene_to_video);
}
