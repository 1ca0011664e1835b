// Endpoints that convert a video to another style. The studio uses one of them for its renders, and the web sites use
// the other one for any video. Their jobs differ in the watermark.
#include "lib/optional/booleans.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/workflows/workflow_options.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

using namespace mysql_queries;

namespace {

// Has no product category, because enqueue_style_transfer sets a different one for each endpoint.
constexpr LegacyJobKind style_transfer{
    .access = LegacyJobAccess::VideoStyleTransfer,
    .spends_idempotency_token_first = true,
    .job_type = InferenceJobType::ComfyUi,
    .inference_category = InferenceCategory::Workflow,
    .category_of_arguments = InferenceCategoryAbbreviated::Workflow,
    .model_type = InferenceModelType::ComfyUi,
    .announcement = workflow_announcement,
};

// Several options exist twice or can also be set by a header. wanted_args merges them, and
// coordinate_workflow_args then removes what isn't allowed.
struct VstRequest {
  std::string uuid_idempotency_token;
  StyleTransferName style;
  MediaFileToken input_file;
  std::optional<MediaFileToken> input_depth_file, input_normal_file, input_outline_file, global_ipa_media_token;
  std::optional<std::string> prompt, negative_prompt;
  // From 0.0 to 1.0, both included.
  std::optional<float> use_strength;
  std::optional<uint64_t> trim_start_millis, trim_end_millis;
  std::optional<bool> enable_lipsync, use_lipsync, remove_watermark, disable_lcm;
  std::optional<bool> use_cinematic;  // ignored: all videos are cinematic unless they are upscaled
  std::optional<bool> use_face_detailer, use_upscaler, use_cogvideo;
  std::optional<Visibility> creator_set_visibility;
  std::optional<std::string> travel_prompt;
  // Only 1, 2 or no value is accepted.
  std::optional<uint8_t> frame_skip;
  std::optional<bool> previews_enabled;  // has no effect
};

// Returns the options as requested, without checking whether the caller may use them or whether they are compatible.
WorkflowArgs wanted_args(const Call& call, const LegacyJob& job, const VstRequest& request) {
  // The default end of the clip is 7 seconds, also for users who may order 10.
  constexpr uint64_t usual_millis = 7000;
  uint64_t longest = has_extended_allowance(job.plan) ? 10'000 : usual_millis;
  // An unacceptable window becomes the longest one allowed, not the usual one. With 1000 to 13000,
  // which is 12 seconds, a paying user gets 0 to 10000 and others get 0 to 7000. A start of 8000
  // without an end gives 8000 to 7000 and is replaced in the same way.
  auto millis = clip_window_or({request.trim_start_millis.value_or(0), request.trim_end_millis.value_or(usual_millis)},
                               longest, {.end = longest});
  // Either the body or the header can turn an option on. Both are passed as functions, so that the
  // header needn't be read if the body has already decided.
  auto or_header = [&](std::optional<bool> in_body, std::string_view header) {
    return lazy_any_option_true({[&] { return in_body; }, [&] { return header_flag(call, header); }});
  };

  auto arguments = new_workflow_args(call);
  arguments.in = request.input_file;
  arguments.df = empty_media_file_token_to_null(request.input_depth_file);
  arguments.nf = empty_media_file_token_to_null(request.input_normal_file);
  arguments.of = empty_media_file_token_to_null(request.input_outline_file);
  arguments.gi = empty_media_file_token_to_null(request.global_ipa_media_token);
  arguments.cv.emplace(job.row.creator_set_visibility);
  arguments.sn.emplace(request.style);
  arguments.tsm.emplace(millis.start);
  arguments.tem.emplace(millis.end);
  // A blank prompt becomes null. split_prompt relies on null meaning that there is no text.
  arguments.pp = trim_or_empty(request.prompt);
  arguments.np = trim_or_empty(request.negative_prompt);
  arguments.tp = trim_or_empty(request.travel_prompt);
  // Three sources can turn on the lip sync: the two fields of the body and the header.
  arguments.el = lazy_any_option_true(
      {[&] { return request.enable_lipsync; }, [&] { return or_header(request.use_lipsync, "LIPSYNC-ENABLED"); }});
  arguments.le = arguments.el;
  // Not final: coordinate_workflow_args drops it for callers without premium options, and the
  // studio's endpoint replaces it.
  arguments.rm = request.remove_watermark;
  arguments.fd = request.use_face_detailer;
  arguments.up = request.use_upscaler;
  arguments.dl = or_header(request.disable_lcm, "DISABLE-LCM");
  arguments.uv = or_header(request.use_cogvideo, "USE-COGVIDEO");
  arguments.s = request.use_strength;
  arguments.fs = request.frame_skip;
  return arguments;
}

// Splits "a cat --- a dog" into a prompt and a travel prompt. A separate travel prompt in the request takes precedence.
void split_prompt(WorkflowArgs& arguments) {
  constexpr std::string_view separator = "---";
  // A copy, because arguments.pp is overwritten below while the text is still in use. A missing
  // prompt becomes an empty text, which has no separator.
  auto prompt = arguments.pp.value_or("");
  auto position = prompt.find(separator);
  if (position == prompt.npos) return;
  // Only the first separator splits: "a --- b --- c" gives "a" and "b --- c".
  auto tail = trim_or_empty(prompt.substr(position + separator.size()));
  // Without text after the separator, as in "a cat ---", the prompt stays as it is, including the
  // separator.
  if (!tail) return;
  arguments.pp = trim_or_empty(prompt.substr(0, position));
  // If the request has its own travel prompt, the tail is discarded, but the prompt has already
  // been cut.
  if (!arguments.tp) arguments.tp = tail;
}

// Removes options that the caller may not use or that exclude each other: the worker either upscales a video or makes
// it cinematic.
WorkflowArgs coordinate_workflow_args(WorkflowArgs arguments, bool allows_premium_options) {
  split_prompt(arguments);
  // Forbidden options are dropped silently instead of failing the request.
  if (!allows_premium_options)
    for (auto* premium_option : {&arguments.dl, &arguments.uv, &arguments.rm}) premium_option->reset();
  // Upscaling wins. This return must come before the lines below, which clear the options of an
  // upscaled video and make the video cinematic.
  if (arguments.up == true) return arguments;
  arguments.up.reset();
  // Has an effect only with upscaling, so even a premium caller loses it here. For example, up =
  // false and dl = true end as two nulls with uc = true.
  arguments.dl.reset();
  arguments.uc.emplace(true);
  return arguments;
}

// The type is a template argument, so the two handlers share all the code and differ only in the
// product category and the watermark.
template <WorkflowType type>
Enqueued<SimpleWebError> enqueue_style_transfer(Call& call, VstRequest request) {
  // The first condition is needed because an empty optional is unequal to 1 and to 2, so a missing
  // value would be refused.
  if (request.frame_skip && request.frame_skip != 1 && request.frame_skip != 2)
    return fail(CommonWebError::bad_input("Invalid frame skip value"));
  auto job =
      TRY(begin_legacy_job(call, style_transfer, request.uuid_idempotency_token, request.creator_set_visibility));
  // An empty optional compares as less than any number, so without the first condition a missing
  // strength would be refused.
  if (request.use_strength && (request.use_strength < 0.0f || request.use_strength > 1.0f))
    return fail(CommonWebError::bad_input("Strength must be between 0.0 and 1.0"));

  auto arguments = coordinate_workflow_args(wanted_args(call, job, request), allows_premium_options(job));
  arguments.w.emplace(type);
  if (type == WorkflowType::Studio) {
    job.row.product_category = InferenceJobProductCategory::VidStudio;
    // In the studio only moderators can remove the watermark; a paid plan is not enough. This
    // overrides what coordinate_workflow_args left, and any refusal leads to the Lumora watermark
    // in the next line.
    arguments.rm = optional_false_to_none(job.by_moderator && request.remove_watermark == true);
    if (!arguments.rm) arguments.wt.emplace(WatermarkType::Lumora);
  } else {
    job.row.product_category = InferenceJobProductCategory::VidStyleTransfer;
    // Here a paid plan is enough, and the watermark depends on the site from which the request
    // came.
    arguments.wt = watermark_of_site(call, job, request.remove_watermark);
  }
  return enqueue_legacy_job(call, job, std::move(arguments));
}

}  // namespace

http::Response enqueue_studio_workflow_handler(Call& call) {
  return answer(call, enqueue_style_transfer<WorkflowType::Studio>);
}
http::Response enqueue_video_style_transfer_workflow_handler(Call& call) {
  return answer(call, enqueue_style_transfer<WorkflowType::VideoStyleTransfer>);
}
