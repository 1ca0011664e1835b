// Endpoints that run and publish workflows that users created.
#include "service/web/lumora_web/http_server/deprecated_endpoints/workflows/workflow_options.h"

using mysql_queries::InferenceCategoryAbbreviated;

namespace {

// Both endpoints build their arguments here, on top of the options that new_workflow_args reads
// from the headers. The visibility is a parameter because the two endpoints take it from different
// places.
mysql_queries::WorkflowArgs new_comfy_ui_args(const Call& call, Visibility visibility) {
  auto arguments = new_workflow_args(call);
  arguments.cv.emplace(visibility);
  // Stays null if the header is missing, so the worker's arguments can tell "not asked" from
  // "refused".
  arguments.pa = header_flag(call, "PYTHON-WORKFLOW-ARGS");
  return arguments;
}

// ---- running ----

constexpr LegacyJobKind comfy_ui{
    .access = LegacyJobAccess::VideoStyleTransfer,
    .spends_idempotency_token_first = true,
    .job_type = InferenceJobType::ComfyUi,
    .inference_category = InferenceCategory::Workflow,
    .category_of_arguments = InferenceCategoryAbbreviated::Workflow,
    .model_type = InferenceModelType::ComfyUi,
    .requires_keepalive = &Plan::requires_keepalive_for_workflows,
    .announcement = workflow_announcement,
};

// Nearly everything is optional. Without trim times and a frame rate, the job covers seconds 0 to
// 3 at 24 frames per second.
struct EnqueueComfyRequest {
  std::string uuid_idempotency_token;
  std::optional<MediaFileToken> maybe_lora_model;
  std::optional<std::string> maybe_prompt, maybe_negative_prompt;  // have no effect
  std::optional<std::map<std::string, mysql_queries::NewValue>> maybe_json_modifications;
  std::optional<MediaFileToken> maybe_workflow_config, maybe_input_file;
  std::optional<std::string> maybe_output_path;
  std::optional<uint32_t> maybe_trim_start_seconds, maybe_trim_end_seconds, maybe_target_fps;
  std::optional<Visibility> creator_set_visibility;
};

// Iterating over a path yields its components, so only a whole ".." counts: "a/../b" is refused,
// but "a..b/c" is not.
bool leads_upwards(const std::filesystem::path& path) { return std::ranges::count(path, "..") > 0; }

// Checks the path before begin_legacy_job receives the idempotency token, so a refused path never
// starts a job. After that it fills the row and the arguments and hands both to
// enqueue_legacy_job.
Enqueued<CommonWebError> enqueue_comfy_ui(Call& call, EnqueueComfyRequest request) {
  // The worker writes to this path.
  if (request.maybe_output_path && leads_upwards(*request.maybe_output_path))
    return fail(CommonWebError::bad_input("maybe_output_path must not contain \"..\""));
  auto job = TRY(begin_legacy_job(call, comfy_ui, request.uuid_idempotency_token, request.creator_set_visibility));
  // A missing input file leaves the column null instead of storing an empty token.
  job.row.maybe_input_source_token = request.maybe_input_file.transform([](const auto& token) { return token.text; });
  job.row.maybe_input_source_token_type = InferenceInputSourceTokenType::MediaFile;

  // Serves three purposes: it fills in missing times, its end is the longest clip without the
  // extended allowance, and it replaces an unacceptable window.
  constexpr ClipWindow usual{.end = 3};
  // The length counts, not the position: 10 to 13 is fine for everyone, while 2 to 12 needs the
  // extended allowance and otherwise becomes 0 to 3. A start of 5 without an end gives 5 to 3,
  // which ends before it starts and also becomes 0 to 3.
  auto seconds = clip_window_or(
      {request.maybe_trim_start_seconds.value_or(usual.start), request.maybe_trim_end_seconds.value_or(usual.end)},
      has_extended_allowance(job.plan) ? 20 : usual.end, usual);
  // Takes the visibility from the row, where it is already decided, because the request may not
  // contain one.
  auto arguments = new_comfy_ui_args(call, job.row.creator_set_visibility);
  arguments.lora = request.maybe_lora_model;
  arguments.workflow_config = request.maybe_workflow_config;
  arguments.json_modifications = std::move(request.maybe_json_modifications);
  arguments.in = request.maybe_input_file;
  arguments.out = request.maybe_output_path;
  arguments.ts.emplace(seconds.start);
  arguments.te.emplace(seconds.end);
  // Only 30 and 60 are kept. A missing rate becomes 0 and then 24, and so does any other number,
  // such as 25.
  auto frames_per_second = request.maybe_target_fps.value_or(0);
  arguments.tf.emplace(frames_per_second == 30 || frames_per_second == 60 ? frames_per_second : 24);
  return enqueue_legacy_job(call, job, std::move(arguments));
}

// ---- publishing ----

constexpr LegacyJobKind workflow_upload{
    .spends_idempotency_token_first = true,
    .job_type = InferenceJobType::ComfyUi,
    .inference_category = InferenceCategory::Workflow,
    .category_of_arguments = InferenceCategoryAbbreviated::Workflow,
    .model_type = InferenceModelType::ComfyUi,
};

// The four texts after the idempotency token are required, and enqueue_workflow_upload refuses
// empty ones.
struct EnqueueWorkFlowRequest {
  std::string uuid_idempotency_token, google_drive_link, title, description, commit_hash;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
  std::optional<Visibility> creator_set_visibility;  // for the workflow; its job is always private
};

// Reports only the first missing text, in the order of the checks. They all run before
// begin_legacy_job, so an incomplete form never starts a job.
Enqueued<CommonWebError> enqueue_workflow_upload(Call& call, EnqueueWorkFlowRequest request) {
  if (request.google_drive_link.empty()) return fail(CommonWebError::bad_input("Missing Google Drive Link"));
  if (request.title.empty()) return fail(CommonWebError::bad_input("Missing Title"));
  if (request.description.empty()) return fail(CommonWebError::bad_input("Missing Description"));
  if (request.commit_hash.empty()) return fail(CommonWebError::bad_input("Missing commit hash"));
  auto job = TRY(begin_legacy_job(call, workflow_upload, request.uuid_idempotency_token, Visibility::Private));
  job.row.maybe_cover_image_media_file_token = request.maybe_cover_image_media_file_token;
  // The arguments carry the visibility of the published workflow, and the row carries that of the
  // job. A request for a public workflow therefore has Public here and Private in the row. Without
  // a choice both are private.
  auto arguments = new_comfy_ui_args(call, request.creator_set_visibility.value_or(Visibility::Private));
  arguments.gd = request.google_drive_link;
  arguments.ti = request.title;
  arguments.de = request.description;
  arguments.ch = request.commit_hash;
  return enqueue_legacy_job(call, job, std::move(arguments));
}

}  // namespace

// The functions above are local to this file, so other files reach them only through these two
// handlers.
http::Response enqueue_workflow_upload_request(Call& call) { return answer(call, enqueue_workflow_upload); }

http::Response enqueue_comfy_ui_handler(Call& call) { return answer(call, enqueue_comfy_ui); }
