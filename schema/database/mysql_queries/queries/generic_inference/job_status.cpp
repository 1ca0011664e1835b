#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"

#include "lib/json/json.h"
#include "lib/runtime/runtime.h"
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"

namespace mysql_queries {

// fetch_jobs() fills in the values that are NULL here.
static constexpr std::string_view select_jobs = R"(
    SELECT
      jobs.token AS job_token,
      jobs.status,
      jobs.attempt_count,
      jobs.assigned_worker AS maybe_assigned_worker,
      jobs.assigned_cluster AS maybe_assigned_cluster,
      jobs.first_started_at AS maybe_first_started_at,
      jobs.frontend_failure_category AS maybe_frontend_failure_category,
      jobs.failure_reason,
      jobs.product_category AS maybe_product_category,
      jobs.inference_category,
      jobs.maybe_model_type,
      jobs.maybe_model_token,
      model_weights.title AS maybe_model_title,
      jobs.maybe_raw_inference_text,
      jobs.maybe_inference_args,
      jobs.maybe_prompt_token,
      NULL AS maybe_style_name,
      NULL AS maybe_result_details,
      jobs.maybe_creator_user_token,
      jobs.maybe_creator_anonymous_visitor_token,
      jobs.creator_ip_address,
      jobs.is_keepalive_required,
      jobs.created_at,
      jobs.updated_at,
      NOW() AS database_clock,
      tts_models.title AS maybe_tts_model_title,
      voice_conversion_models.title AS maybe_voice_conversion_model_title,
      jobs.on_success_result_entity_type AS maybe_result_entity_type,
      jobs.on_success_result_entity_token AS maybe_result_entity_token,
      jobs.on_success_result_batch_token AS maybe_result_batch_token,
      jobs.successfully_completed_at AS maybe_successfully_completed_at,
      tts_results.public_bucket_wav_audio_path AS maybe_tts_public_bucket_path,
      voice_conversion_results.public_bucket_hash AS maybe_voice_conversion_public_bucket_hash,
      media_files.public_bucket_directory_hash AS maybe_media_file_public_bucket_directory_hash,
      media_files.maybe_public_bucket_prefix AS maybe_media_file_public_bucket_prefix,
      media_files.maybe_public_bucket_extension AS maybe_media_file_public_bucket_extension,
      media_files.maybe_thumbnail_version AS maybe_media_file_thumbnail_version,
      media_files.created_at AS maybe_media_file_created_at
    FROM generic_inference_jobs AS jobs
    LEFT OUTER JOIN model_weights ON jobs.maybe_model_token = model_weights.token
    LEFT OUTER JOIN tts_models ON jobs.maybe_model_token = tts_models.token
    LEFT OUTER JOIN voice_conversion_models ON jobs.maybe_model_token = voice_conversion_models.token
    LEFT OUTER JOIN tts_results ON jobs.on_success_result_entity_token = tts_results.token
    LEFT OUTER JOIN voice_conversion_results ON jobs.on_success_result_entity_token = voice_conversion_results.token
    LEFT OUTER JOIN media_files ON jobs.on_success_result_entity_token = media_files.token
)";

namespace {

struct RawGenericInferenceJobStatus {
  GenericInferenceJobStatus job;
  std::optional<std::string> maybe_tts_model_title;
  std::optional<std::string> maybe_voice_conversion_model_title;
  std::optional<std::string> maybe_result_entity_type;
  std::optional<std::string> maybe_result_entity_token;
  std::optional<std::string> maybe_result_batch_token;
  std::optional<DateTime> maybe_successfully_completed_at;
  std::optional<std::string> maybe_tts_public_bucket_path;
  std::optional<std::string> maybe_voice_conversion_public_bucket_hash;
  std::optional<std::string> maybe_media_file_public_bucket_directory_hash;
  std::optional<std::string> maybe_media_file_public_bucket_prefix;
  std::optional<std::string> maybe_media_file_public_bucket_extension;
  std::optional<uint8_t> maybe_media_file_thumbnail_version;
  std::optional<DateTime> maybe_media_file_created_at;
};

}  // namespace

// Returns the title to show for a job whose model is not in model_weights. It is empty for the older voices, whose
// titles are in the row.
static std::string_view title_of(InferenceCategory category) {
  switch (category) {
    using enum InferenceCategory;
    case DeprecatedField: return "Job";
    case LipsyncAnimation: return "lipsync animation";
    case ImageGeneration: return "Image Generation";
    case VideoGeneration: return "Video Generation";
    case AudioGeneration: return "Audio Generation";
    case ObjectGeneration: return "Object Generation";
    case SplatGeneration: return "Splat Generation";
    case CharacterGeneration: return "Character Generation";
    case BackgroundRemoval: return "Background Removal";
    case Mocap: return "Mocap";
    case Workflow: return "Workflow";
    case FormatConversion: return "format conversion";
    case LivePortrait: return "Live Portrait";
    case SeedVc: return "Seed VC";
    case VideoFilter: return "Video Filter";
    case ConvertBvhToWorkflow: return "BVH to Workflow";
    case F5Tts: return "F5 TTS";
    case TextToSpeech:
    case VoiceConversion: break;
  }
  return {};
}

static std::optional<std::string> model_title(const RawGenericInferenceJobStatus& row) {
  switch (auto category = row.job.request_details.inference_category) {
    case InferenceCategory::TextToSpeech: return row.maybe_tts_model_title;
    case InferenceCategory::VoiceConversion: return row.maybe_voice_conversion_model_title;
    default: return std::string(title_of(category));
  }
}

static std::optional<StyleTransferName> style_name(const std::optional<std::string>& maybe_inference_args) {
  if (!maybe_inference_args) return {};
  auto args = json::read<GenericInferenceArgs>(*maybe_inference_args);
  auto* workflow = args ? args->get<WorkflowArgs>() : nullptr;
  return workflow ? workflow->sn : std::nullopt;
}

static std::optional<ResultDetails> result_details(RawGenericInferenceJobStatus& row) {
  auto category = row.job.request_details.inference_category;
  auto location = std::move(row.maybe_media_file_public_bucket_directory_hash);
  bool is_hash = true;
  if (row.maybe_result_entity_type != to_str(InferenceResultType::MediaFile)) {
    if (category == InferenceCategory::DeprecatedField) return {};
    if (category == InferenceCategory::VoiceConversion)
      location = std::move(row.maybe_voice_conversion_public_bucket_hash);
    if (category == InferenceCategory::TextToSpeech) {
      location = std::move(row.maybe_tts_public_bucket_path);
      is_hash = false;
    }
  }
  if (!row.maybe_result_entity_type || !row.maybe_result_entity_token || !location) return {};
  return ResultDetails{
      .entity_type = *std::move(row.maybe_result_entity_type),
      .entity_token = *std::move(row.maybe_result_entity_token),
      .maybe_batch_token = std::move(row.maybe_result_batch_token),
      .public_bucket_location_or_hash = *std::move(location),
      .maybe_media_file_public_bucket_prefix = std::move(row.maybe_media_file_public_bucket_prefix),
      .maybe_media_file_public_bucket_extension = std::move(row.maybe_media_file_public_bucket_extension),
      .maybe_media_file_thumbnail_version = row.maybe_media_file_thumbnail_version,
      .maybe_media_file_created_at = row.maybe_media_file_created_at,
      .public_bucket_location_is_hash = is_hash,
      .maybe_successfully_completed_at = row.maybe_successfully_completed_at,
  };
}

static Result<std::vector<GenericInferenceJobStatus>, DatabaseError> fetch_jobs(Transactor db, std::string_view which,
                                                                                mysql::Parameters values) {
  auto rows =
      TRY(db.fetch_all<RawGenericInferenceJobStatus>(fmt::format("{}{}", select_jobs, which), std::move(values)));
  return runtime::offload([&] {  // the jobs' arguments come from clients and may take long to parse
    std::vector<GenericInferenceJobStatus> jobs;
    jobs.reserve(rows.size());
    for (auto& row : rows) {
      auto& request = row.job.request_details;
      if (!request.maybe_model_title) request.maybe_model_title = model_title(row);
      request.maybe_style_name = style_name(request.maybe_inference_args);
      row.job.maybe_result_details = result_details(row);
      jobs.push_back(std::move(row.job));
    }
    return jobs;
  });
}

Result<std::vector<GenericInferenceJobStatus>, DatabaseError> batch_get_inference_job_status(
    Transactor db, const std::vector<InferenceJobToken>& jobs) {
  if (jobs.empty()) return {};
  auto values = padded(jobs);
  auto which = fmt::format("WHERE jobs.token IN ({})", mysql::placeholders(values.size()));
  return fetch_jobs(db, which, std::move(values));
}

Result<std::optional<GenericInferenceJobStatus>, DatabaseError> get_inference_job_status(Transactor db,
                                                                                         const InferenceJobToken& job) {
  auto jobs = TRY(log_failure(LogLevel::Warn, "error querying job record", batch_get_inference_job_status(db, {job})));
  if (jobs.empty()) return std::nullopt;
  return std::move(jobs.front());
}

static Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_jobs_of(Transactor db,
                                                                                  std::string_view creator,
                                                                                  mysql::Parameter token,
                                                                                  const SessionJobsFilter& filter) {
  auto which = fmt::format(R"(
      INNER JOIN (
        SELECT id
        FROM generic_inference_jobs
        WHERE {} AND created_at > DATE_SUB(NOW(), INTERVAL 36 HOUR)
        ORDER BY created_at DESC, id DESC
        LIMIT 100
      ) AS newest ON jobs.id = newest.id
      WHERE NOT jobs.is_dismissed_by_user)",
                           creator);
  mysql::Parameters values{std::move(token)};
  auto only = [&](std::string_view condition, const std::set<JobStatusPlus>& statuses) {
    if (statuses.empty()) return;
    which += fmt::format(" AND jobs.status {} ({})", condition, mysql::placeholders(statuses.size()));
    values.insert(values.end(), statuses.begin(), statuses.end());
  };
  only("IN", filter.include_statuses);
  only("NOT IN", filter.exclude_statuses);
  which += " ORDER BY jobs.id DESC";
  return fetch_jobs(db, which, std::move(values));
}

Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(Transactor db, const UserToken& user,
                                                                                const SessionJobsFilter& filter) {
  return list_jobs_of(db, "maybe_creator_user_token = ?", user, filter);
}

Result<std::vector<GenericInferenceJobStatus>, DatabaseError> list_session_jobs(
    Transactor db, const AnonymousVisitorTrackingToken& visitor, const SessionJobsFilter& filter) {
  return list_jobs_of(db, "maybe_creator_anonymous_visitor_token = ? AND maybe_creator_user_token IS NULL", visitor,
                      filter);
}

Result<InferenceQueueLengthResult, DatabaseError> get_pending_inference_job_count(Transactor db) {
  return db.fetch_one<InferenceQueueLengthResult>(R"(
      SELECT COUNT(*) AS pending_job_count, NOW() AS present_time
      FROM generic_inference_jobs
      WHERE status IN ('pending', 'attempt_failed')
        OR (status = 'started' AND created_at > NOW() - INTERVAL 5 MINUTE))");
}

}  // namespace mysql_queries
