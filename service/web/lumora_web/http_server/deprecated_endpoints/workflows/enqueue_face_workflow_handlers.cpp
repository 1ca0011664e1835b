// Endpoints that animate a face by speech, or by the movements of another face. Blank tokens are left out; the workers
// can handle that.
#include "lib/optional/booleans.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/workflows/workflow_options.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

using namespace mysql_queries;

namespace {

// A template because each request has its own crop type. It works for any type with the members x,
// y, width and height.
template <class Crop>
std::optional<CropDimensions> crop_dimensions(const std::optional<Crop>& crop) {
  if (!crop) return std::nullopt;
  // C++ requires designated initializers in the order of declaration, so h stays before w,
  // although the requests declare the width first. Naming the members keeps the two from being
  // swapped.
  return CropDimensions{.x = crop->x, .y = crop->y, .h = crop->height, .w = crop->width};
}

// ---- by speech ----

constexpr LegacyJobKind face_fusion{
    .access = LegacyJobAccess::SignedIn,
    .spends_idempotency_token_first = true,
    .job_type = InferenceJobType::FaceFusion,
    .inference_category = InferenceCategory::LipsyncAnimation,
    .category_of_arguments = InferenceCategoryAbbreviated::FaceFusion,
    .product_category = InferenceJobProductCategory::VidLipsyncFaceFusion,
    .requires_keepalive = &Plan::requires_keepalive_for_workflows,
    .announcement = workflow_announcement,
};

// The member names are what crop_dimensions reads, so renaming one breaks its instantiation.
struct EnqueueFaceFusionCropDimensions {
  uint32_t x, y, width, height;
};

// Both media tokens must be present in the type, but they may be blank; a blank one becomes null
// in the payload and doesn't stop the job.
struct EnqueueFaceFusionWorkflowRequest {
  std::string uuid_idempotency_token;
  MediaFileToken audio_media_file_token, image_or_video_media_file_token;
  // Only a wish: watermark_of_site ignores it unless the caller's plan or role allows it.
  std::optional<bool> remove_watermark;
  std::optional<Visibility> creator_set_visibility;
  std::optional<EnqueueFaceFusionCropDimensions> maybe_crop;
};

// Starts the job first, because the watermark depends on the plan and role that begin_legacy_job
// finds. The payload is then filled from the request and enqueued with the row.
Enqueued<CommonWebError> enqueue_face_fusion_workflow(Call& call, EnqueueFaceFusionWorkflowRequest request) {
  auto job = TRY(begin_legacy_job(call, face_fusion, request.uuid_idempotency_token, request.creator_set_visibility));
  FaceFusionPayload payload;
  payload.a = empty_media_file_token_to_null(request.audio_media_file_token);
  payload.i = empty_media_file_token_to_null(request.image_or_video_media_file_token);
  payload.c = crop_dimensions(request.maybe_crop);
  // Null means no watermark. A caller without the permission gets the site's watermark and no
  // error.
  payload.w = watermark_of_site(call, job, request.remove_watermark);
  return enqueue_legacy_job(call, job, payload);
}

// ---- by another face ----

constexpr LegacyJobKind live_portrait{
    .access = LegacyJobAccess::SignedIn,
    .spends_idempotency_token_first = true,
    .job_type = InferenceJobType::LivePortrait,
    .inference_category = InferenceCategory::LivePortrait,
    .category_of_arguments = InferenceCategoryAbbreviated::LivePortrait,
    .product_category = InferenceJobProductCategory::VidLivePortrait,
    .requires_keepalive = &Plan::requires_keepalive_for_workflows,
    .announcement = workflow_announcement,
};

// Has the same members as the crop of the face fusion request, so crop_dimensions accepts both.
struct EnqueueLivePortraitCropDimensions {
  uint32_t x, y, width, height;
};

// The source is the face to be animated, and the driver is the face whose movements it follows.
struct EnqueueLivePortraitWorkflowRequest {
  std::string uuid_idempotency_token;
  MediaFileToken source_media_file_token, face_driver_media_file_token;
  // used_webcam has two effects: it changes the product category of the row, and it is passed on
  // in the payload.
  std::optional<bool> remove_watermark, used_webcam;
  std::optional<Visibility> creator_set_visibility;
  std::optional<EnqueueLivePortraitCropDimensions> maybe_crop;
};

// Works like enqueue_face_fusion_workflow, except that the webcam can change the category which
// live_portrait gave the job.
Enqueued<CommonWebError> enqueue_live_portrait_workflow(Call& call, EnqueueLivePortraitWorkflowRequest request) {
  auto job = TRY(begin_legacy_job(call, live_portrait, request.uuid_idempotency_token, request.creator_set_visibility));
  // Comparing an optional with true is false for null, so a missing flag and an explicit false
  // both keep VidLivePortrait. This has to happen before the row is enqueued.
  if (request.used_webcam == true) job.row.product_category = InferenceJobProductCategory::VidLivePortraitWebcam;
  LivePortraitPayload payload;
  payload.p = empty_media_file_token_to_null(request.source_media_file_token);
  payload.d = empty_media_file_token_to_null(request.face_driver_media_file_token);
  payload.c = crop_dimensions(request.maybe_crop);
  payload.w = watermark_of_site(call, job, request.remove_watermark);
  // Stores only true. False becomes null, so the payload doesn't distinguish it from a missing
  // flag.
  payload.wc = optional_false_to_none(request.used_webcam);
  return enqueue_legacy_job(call, job, payload);
}

}  // namespace

// Both handlers only connect a function of this file to answer, which turns its result or error
// into the response.
http::Response enqueue_face_fusion_workflow_handler(Call& call) { return answer(call, enqueue_face_fusion_workflow); }
http::Response enqueue_live_portrait_workflow_handler(Call& call) {
  return answer(call, enqueue_live_portrait_workflow);
}
