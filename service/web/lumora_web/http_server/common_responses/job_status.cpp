/*
 * Turns the database record of a job into the payload that clients get, with a progress that is
 * estimated from elapsed time. job_status_payload parses the stored arguments once, shares them
 * between the estimate and the request details, and adds a result if the record has one.
 * session_job_status_payload starts from that payload and fills in the fields of the session's
 * list. Arguments that are absent or can't be parsed count as empty, so they don't prevent a
 * response.
 */
#include "service/web/lumora_web/http_server/common_responses/job_status.h"

#include "lib/json/json.h"
#include "lib/time/time.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

using namespace mysql_queries;
using bucket_paths::MediaFileBucketPath;
using bucket_paths::VoiceConversionResultOriginalFilePath;
using std::chrono::seconds;

// ---- progress ----

// Returns nullopt if the usual duration is unknown.
static std::optional<seconds> usual_duration(InferenceCategory category) {
  // There is no default label, so that compilers can warn when a new category lacks a duration.
  // The value must be one of the enumerators, as the end of the function counts as unreachable.
  switch (category) {
    using enum InferenceCategory;
    case TextToSpeech: return seconds(7);
    case BackgroundRemoval: return seconds(10);
    case F5Tts: return seconds(12);
    case SeedVc: return seconds(60);
    case ImageGeneration: return seconds(70);
    case VoiceConversion:
    case LivePortrait: return seconds(90);
    case AudioGeneration:
    case ObjectGeneration:
    case CharacterGeneration: return seconds(120);
    case LipsyncAnimation: return seconds(180);
    case VideoGeneration:
    case SplatGeneration:
    case Workflow: return seconds(300);
    case DeprecatedField:
    case Mocap:
    case FormatConversion:
    case VideoFilter:
    case ConvertBvhToWorkflow: return std::nullopt;
  }
  std::unreachable();
}

// Returns a duration that depends on the length of the clip, which counts as at least three seconds.
static seconds usual_duration(const WorkflowArgs& workflow) {
  // Prefers the value in milliseconds, then the one in seconds, then the fallback. The uint64_t
  // factor widens the product if the seconds have a narrower integer type.
  auto milliseconds = [](const auto& exact, const auto& in_seconds, uint64_t otherwise) {
    return exact ? *exact : in_seconds ? *in_seconds * uint64_t(1000) : otherwise;
  };
  // Without any times the clip runs from 0 to 3000 milliseconds.
  uint64_t start = milliseconds(workflow.tsm, workflow.ts, 0), end = milliseconds(workflow.tem, workflow.te, 3000);
  // The comparison must precede the subtraction because the values are unsigned: a start of 5000
  // and an end of 1000 would wrap to a huge length, but give 0 here and then the minimum of 3.
  // Fractions are dropped, so 4999 milliseconds count as 4 seconds.
  uint64_t clip = std::max<uint64_t>(end > start ? (end - start) / 1000 : 0, 3);
  // These are seconds of work per second of clip. Ten seconds with fd take 800 seconds, and 1200
  // if le or el is set too; both together still add 40 only once.
  uint64_t factor = workflow.fd.value_or(false) ? 80 : 40;
  if (workflow.le.value_or(false) || workflow.el.value_or(false)) factor += 40;
  return seconds(clip * factor);
}

// Picks the duration in steps, where a later one overrides an earlier one: the category, the
// workflow's clip, the product category.
static uint8_t estimate_progress(const GenericInferenceJobStatus& job, const GenericInferenceArgs& args) {
  switch (job.status) {
    using enum JobStatusPlus;
    case Pending:
    case AttemptFailed: return 0;
    case Started: break;
    // Failed and cancelled jobs end up here as well, so 100 means that the job is over, not that
    // it succeeded.
    default: return 100;
  }
  auto duration = usual_duration(job.request_details.inference_category);
  // Both the arguments and the category must say workflow. A workflow job without such arguments
  // keeps the 300 seconds of its category.
  if (auto* workflow = args.get<WorkflowArgs>();
      workflow && job.request_details.inference_category == InferenceCategory::Workflow)
    duration = usual_duration(*workflow);
  // Has to come after the other choices, since it replaces even a known duration, such as the 300
  // seconds of a video.
  if (job.request_details.maybe_product_category == InferenceJobProductCategory::VidFaceFusion) duration = seconds(45);
  if (!duration) return 0;
  // Uses the clock value in the record instead of this machine's clock. A started job without a
  // recorded start counts from its creation.
  auto elapsed = job.database_clock - job.maybe_first_started_at.value_or(job.created_at);
  double percentage = 100.0 * static_cast<double>(elapsed.count()) / static_cast<double>(duration->count());
  // The clamp must come before the cast, as converting a negative double to uint8_t is undefined.
  // One second of 7 gives 14.28 and is cut to 14; 140 seconds of 70 give 200 and stay at 95.
  return static_cast<uint8_t>(std::clamp(percentage, 0.0, 95.0));  // 100 is for finished jobs
}

// ---- the request ----

static GenericInferenceArgs read_args(const GenericInferenceJobStatus& job) {
  auto& stored = job.request_details.maybe_inference_args;
  return stored ? json::read<GenericInferenceArgs>(*stored).value_or(GenericInferenceArgs()) : GenericInferenceArgs();
}

uint8_t estimate_job_progress(const GenericInferenceJobStatus& job) { return estimate_progress(job, read_args(job)); }

// Both tokens are required; a payload with only one of them yields no details.
static std::optional<JobDetailsLivePortraitRequest> live_portrait_details(const GenericInferenceArgs& args) {
  auto* portrait = args.get<LivePortraitPayload>();
  if (!portrait || !portrait->p || !portrait->d) return std::nullopt;
  return JobDetailsLivePortraitRequest{portrait->p->text, portrait->d->text};
}

static std::optional<JobDetailsLipsyncRequest> extract_lipsync_details(const GenericInferenceArgs& args) {
  const MediaFileToken *audio = nullptr, *visual = nullptr;
  if (auto* lipsync = args.get<LipsyncArgs>(); lipsync && lipsync->a && lipsync->i) {
    // The inputs are variants. If either holds something other than a media file token, its
    // pointer stays null and the details are left out.
    audio = std::get_if<MediaFileToken>(&*lipsync->a);
    visual = std::get_if<MediaFileToken>(&*lipsync->i);
  }
  if (auto* fusion = args.get<FaceFusionPayload>(); fusion && fusion->a && fusion->i)
    audio = &*fusion->a, visual = &*fusion->i;
  if (!audio || !visual) return std::nullopt;
  return JobDetailsLipsyncRequest{audio->text, visual->text};
}

// ---- the result ----

static std::string result_path(InferenceCategory category, const ResultDetails& result) {
  const auto& location = result.public_bucket_location_or_hash;
  bool is_media_file = result.entity_type == to_str(InferenceResultType::MediaFile);
  switch (category) {
    using enum InferenceCategory;
    case DeprecatedField:
    case FormatConversion:
    case ConvertBvhToWorkflow: return "";
    case VoiceConversion:
    case SeedVc:
      // A result that is a media file takes the common path below, whatever its category.
      // Otherwise the location is an object hash with a path layout of its own.
      if (is_media_file) break;
      return VoiceConversionResultOriginalFilePath::from_object_hash(location).full_object_path();
    case TextToSpeech:
    case F5Tts:
      if (is_media_file) break;
      // Here the location is already the whole path, not a hash, and is returned unchanged.
      return location;
    default: break;
  }
  return MediaFileBucketPath::from_object_hash(location, result.maybe_media_file_public_bucket_prefix,
                                               result.maybe_media_file_public_bucket_extension)
      .full_object_path();
}

// The job must have result details, which job_status_payload checks before the call.
static JobResultDetails result_details(const GenericInferenceJobStatus& job, const MediaHost& host) {
  const auto& result = *job.maybe_result_details;
  auto path = result_path(job.request_details.inference_category, result);
  // The links must be made before the path is moved into the result below. A result without a
  // media file date uses the job's creation time.
  auto links = MediaLinks::from_rooted_path(
      host, path,
      {result.maybe_media_file_created_at.value_or(job.created_at), result.maybe_media_file_thumbnail_version});
  return {.entity_type = result.entity_type,
          .entity_token = result.entity_token,
          .maybe_public_bucket_media_path = std::move(path),
          .media_links = std::move(links),
          .maybe_successfully_completed_at = result.maybe_successfully_completed_at};
}

JobStatusPayload job_status_payload(const GenericInferenceJobStatus& job, const MediaHost& host) {
  auto args = read_args(job);
  const auto& request = job.request_details;
  JobStatusPayload payload{
      .job_token = job.job_token,
      .request = {.inference_category = request.inference_category,
                  .maybe_prompt_token = request.maybe_prompt_token,
                  .maybe_model_type = maybe_filter_model_name(request.maybe_model_type),
                  .maybe_model_token = request.maybe_model_token,
                  .maybe_model_title = request.maybe_model_title,
                  .maybe_raw_inference_text = request.maybe_raw_inference_text,
                  .maybe_style_name = request.maybe_style_name,
                  .maybe_live_portrait_details = live_portrait_details(args),
                  .maybe_lipsync_details = extract_lipsync_details(args)},
      .status = {.status = job.status,
                 .maybe_assigned_worker = maybe_filter_model_name(job.maybe_assigned_worker),
                 .maybe_assigned_cluster = job.maybe_assigned_cluster,
                 .maybe_first_started_at = job.maybe_first_started_at,
                 .attempt_count = static_cast<uint8_t>(job.attempt_count),
                 .requires_keepalive = job.is_keepalive_required,
                 .maybe_failure_category = job.maybe_frontend_failure_category,
                 .progress_percentage = estimate_progress(job, args)},
      .created_at = job.created_at,
      .updated_at = job.updated_at,
  };
  if (job.maybe_result_details) payload.maybe_result = result_details(job, host);
  return payload;
}

JobStatusPayload session_job_status_payload(const GenericInferenceJobStatus& job, const MediaHost& host) {
  auto payload = job_status_payload(job, host);
  auto& status = payload.status;
  // With emplace the outer optional is set even if the value inside is null, so this list shows
  // the field where other responses omit it.
  status.maybe_failure_message.emplace(job.failure_reason);
  status.maybe_failure_category_updated.emplace(job.maybe_frontend_failure_category);
  // Old clients don't get a category that their enum lacks. The updated field, filled above, still
  // carries it.
  if (status.maybe_failure_category && !same_word<FrontendFailureCategoryForOldClients>(*status.maybe_failure_category))
    status.maybe_failure_category.reset();
  auto& duration = status.maybe_current_execution_duration_seconds.emplace();
  // This compares the local clock with a time from the record, so the difference can be negative.
  // The maximum with zero keeps it from wrapping in the unsigned field. Jobs in other states keep
  // the null set above.
  if (job.status == JobStatusPlus::Started) duration = std::max(utc_now() - job.updated_at, seconds(0)).count();
  if (payload.maybe_result)
    payload.maybe_result->maybe_batch_token.emplace(job.maybe_result_details->maybe_batch_token);
  return payload;
}

std::vector<std::string> jobs_requiring_keepalive(const std::vector<GenericInferenceJobStatus>& jobs) {
  std::vector<std::string> tokens;
  for (const auto& job : jobs)
    if (job.is_keepalive_required) tokens.push_back(job.job_token.text);
  return tokens;
}
