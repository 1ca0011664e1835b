// Endpoints for our own worker outside this system, which makes the MiniMax H3 videos. It claims a job here, and
// reports how the job ended.
#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/pending_provider_jobs.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "schema/database/mysql_queries/queries/prompts/prompts.h"
#include "service/media_storage/media_storage.h"
#include "service/media_storage/result_row.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_links.h"
#include "service/web/lumora_web/http_server/form.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace mysql_queries;

namespace {

// ---- Claiming a job ----

enum class MinimaxWorkerModel : uint8_t { Turbo, Ultra };
constexpr auto words_of(MinimaxWorkerModel) { return words("minimax_h3_turbo", "minimax_h3_ultra"); }

struct ObtainMinimaxJobRequest {
  MinimaxWorkerModel model;
  std::optional<std::string> worker_hostname, cluster_name;
};

struct MinimaxJobMediaReference {
  MediaFileToken media_file_token;
  PromptContextSemanticType semantic_type;
  MediaLinks media_links;
};

struct MinimaxJobPromptDetails {
  PromptToken prompt_token;
  std::optional<std::string> maybe_positive_prompt, maybe_negative_prompt;
  std::optional<CommonGenerationMode> maybe_generation_mode;
  std::optional<CommonAspectRatio> maybe_aspect_ratio;
  std::optional<CommonResolution> maybe_resolution;
  std::optional<CommonBitrate> maybe_bitrate;
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
  std::vector<MinimaxJobMediaReference> media_references;
};

struct MinimaxJobDetails {
  InferenceJobToken job_token;
  MinimaxWorkerModel model;
  std::optional<MinimaxJobPromptDetails> maybe_prompt;
};

struct ObtainMinimaxJobResponse {
  bool success = true;
  std::optional<MinimaxJobDetails> maybe_job;
};

Result<std::optional<PendingFirstPartyMinimaxH3Job>, CommonWebError> claim_job(mysql::Transaction& transaction,
                                                                               const ObtainMinimaxJobRequest& request) {
  auto model =
      request.model == MinimaxWorkerModel::Turbo ? FirstPartyMinimaxH3Model::Turbo : FirstPartyMinimaxH3Model::Ultra;
  auto job = TRY(log_failure(LogLevel::Error, "Error selecting pending minimax job",
                             select_pending_first_party_minimax_h3_job_for_update(transaction, model)));
  if (!job) return job;
  TRY(log_failure(LogLevel::Error, fmt::format("Error marking minimax job {} started", job->job_token),
                  mark_first_party_minimax_h3_job_started(transaction, job->job_token, request.worker_hostname,
                                                          request.cluster_name)));
  return job;
}

// Returns nullopt if the details can't be read. The worker has claimed the job by then, so it gets the job without them
// and can report the failure.
std::optional<MinimaxJobPromptDetails> build_prompt_details(const ServerState& server,
                                                            const PendingFirstPartyMinimaxH3Job& job) {
  if (!job.maybe_prompt_token) {
    log_warn("Minimax job {} has no prompt token", job.job_token);
    return std::nullopt;
  }
  const auto& token = *job.maybe_prompt_token;
  auto found =
      log_failure(LogLevel::Error, fmt::format("Error fetching prompt {} for minimax job {}", token, job.job_token),
                  get_prompt(server.mysql, token));
  if (!found) return std::nullopt;
  if (!*found) {
    log_warn("Prompt {} for minimax job {} not found", token, job.job_token);
    return std::nullopt;
  }
  auto items = log_failure(
      LogLevel::Error, fmt::format("Error listing prompt context items for {} (minimax job {})", token, job.job_token),
      list_prompt_context_items(server.mysql, token));
  if (!items) return std::nullopt;

  const Prompt& prompt = **found;
  MinimaxJobPromptDetails details{token,
                                  prompt.maybe_positive_prompt,
                                  prompt.maybe_negative_prompt,
                                  prompt.maybe_generation_mode,
                                  prompt.maybe_aspect_ratio,
                                  prompt.maybe_resolution,
                                  prompt.maybe_bitrate,
                                  prompt.maybe_generate_audio,
                                  prompt.maybe_duration_seconds};
  for (const auto& item : *items)
    details.media_references.push_back({item.media_token, item.context_semantic_type,
                                        media_links_of(server.media_host, item.location, item.created_at)});
  return details;
}

Result<ObtainMinimaxJobResponse, CommonWebError> obtain_minimax_job(Call& call, ObtainMinimaxJobRequest request) {
  TRY(require_internal_api_key(call));
  auto job = TRY(logged_transaction(call.server.mysql,
                                    [&](mysql::Transaction& transaction) { return claim_job(transaction, request); }));
  if (!job) return ObtainMinimaxJobResponse{};
  log_info("Worker {} (cluster {}) obtained minimax job {}", debug(request.worker_hostname),
           debug(request.cluster_name), job->job_token);
  return ObtainMinimaxJobResponse{
      .maybe_job = MinimaxJobDetails{job->job_token, request.model, build_prompt_details(call.server, *job)}};
}

// ---- Reporting the outcome ----

Result<FirstPartyMinimaxH3JobDetails, CommonWebError> find_job(Transactor db, const InferenceJobToken& token) {
  auto job = TRY(log_failure(LogLevel::Error, fmt::format("Error looking up minimax job {}", token),
                             get_first_party_minimax_h3_job_by_token(db, token)));
  if (job) return *std::move(job);
  log_warn("No such minimax job: {}", token);
  return fail(CommonWebError::NotFound);
}

// Omits values that are too large for their columns.
WorkerTimings timings_of(const auto& report) {
  auto narrowed = [](uint64_t millis) {
    return std::in_range<uint32_t>(millis) ? std::optional<uint32_t>(millis) : std::nullopt;
  };
  return {report.execution_duration_millis.and_then(narrowed), report.inference_duration_millis.and_then(narrowed)};
}

struct MarkMinimaxJobSuccessForm {
  std::optional<uint64_t> duration_millis;
  std::optional<uint32_t> width, height;
  std::optional<uint64_t> execution_duration_millis, inference_duration_millis;

  static constexpr FormSizes largest{.file = 1 << 30, .text = 2048};
};

struct MarkMinimaxJobSuccessResponse {
  bool success = true;
  MediaFileToken media_file_token;
  std::optional<uint64_t> maybe_duration_millis;
  std::optional<uint32_t> maybe_width, maybe_height;
};

bool has_ended(const FirstPartyMinimaxH3JobDetails& job) {
  return job.status == JobStatusPlus::CompleteSuccess || job.status == JobStatusPlus::CompleteFailure;
}

Result<MarkMinimaxJobSuccessResponse, CommonWebError> answer_for_ended(const FirstPartyMinimaxH3JobDetails& job) {
  if (job.status == JobStatusPlus::CompleteFailure) {
    log_warn("Minimax job {} is already complete_failure; rejecting success report", job.job_token);
    return fail(CommonWebError::bad_input("job is already in a terminal state (complete_failure)"));
  }
  if (!job.maybe_result_media_file_token) {
    log_error("Minimax job {} is complete_success but has no result media file token", job.job_token);
    return fail(CommonWebError::server_error_with_message("job already complete but result media file is missing"));
  }
  log_info("Minimax job {} is already complete_success; ignoring duplicate success report", job.job_token);
  return MarkMinimaxJobSuccessResponse{.media_file_token = *job.maybe_result_media_file_token};
}

Result<MediaFileToStore, CommonWebError> typed_result(http::FormPart& part, InsertMediaFileGenericArgs row) {
  if (part.size == 0) return fail(CommonWebError::bad_input("empty video file"));
  auto file = part.file();
  auto start = file ? filesys::file_read_start(*file, bytes_to_sniff) : fail(file.error());
  if (!start) {
    log_error("Problem reading uploaded video file: {}", start.error().display());
    return fail(CommonWebError::from_error_with_message("problem reading uploaded video file", start.error()));
  }
  auto mime_type = get_mimetype_for_bytes(*start);
  if (!mime_type) {
    log_warn("Could not determine mimetype for uploaded video ({} bytes)", part.size);
    return fail(CommonWebError::bad_input("could not determine video mimetype"));
  }
  row.maybe_mime_type = *mime_type;
  row.media_type = try_from_mime_type(*mime_type);
  if (!row.media_type) {
    log_warn("Unsupported media file type: {}", *mime_type);
    return fail(CommonWebError::bad_input("unsupported media file type"));
  }
  auto extension = mimetype_to_extension(*mime_type);
  if (!extension) {
    log_warn("Could not determine file extension for mimetype: {}", *mime_type);
    return fail(CommonWebError::server_error_with_message("could not determine file extension"));
  }
  return MediaFileToStore{.file = *file,
                          .label = "video",
                          .extension = fmt::format(".{}", *extension),
                          .measures = Measures::Video,
                          .row = std::move(row)};
}

// Inserts the video's row and completes the job. Returns nullopt if another report has ended the job while the video
// was being uploaded.
Result<std::optional<MediaFileToken>, CommonWebError> enter_and_mark_done(const mysql::Pool& mysql,
                                                                          const FirstPartyMinimaxH3JobDetails& job,
                                                                          const StoredObject& video,
                                                                          WorkerTimings timings) {
  return logged_transaction(
      mysql, [&](mysql::Transaction& transaction) -> Result<std::optional<MediaFileToken>, CommonWebError> {
        if (!TRY(lock_pending_job(transaction, job.job_token))) return std::nullopt;
        auto file = TRY(log_failure(LogLevel::Error, "Failed to insert video media file record",
                                    insert_media_file_generic(transaction, video.path, video.row)));
        TRY(log_failure(LogLevel::Error, fmt::format("Error marking minimax job {} succeeded", job.job_token),
                        mark_first_party_minimax_h3_job_succeeded(transaction, job.job_token, file.token, timings)));
        return file.token;
      });
}

Result<MarkMinimaxJobSuccessResponse, CommonWebError> store_result(const ServerState& server,
                                                                   const FirstPartyMinimaxH3JobDetails& job,
                                                                   Form<MarkMinimaxJobSuccessForm>& form) {
  auto row = result_row(job);
  row.media_class = MediaFileClass::Video;
  row.maybe_duration_millis = form->duration_millis;
  row.maybe_frame_width = form->width;
  row.maybe_frame_height = form->height;
  auto video = store_object(server.public_bucket, TRY(typed_result(form.file, std::move(row))));
  if (!video) {
    log_warn("{}", video.error().message);
    return fail(video.error());
  }
  auto file = TRY(enter_and_mark_done(server.mysql, job, *video, timings_of(*form)));
  if (!file) return answer_for_ended(TRY(find_job(server.mysql, job.job_token)));
  log_info("Minimax video media file uploaded with token: {}", *file);
  request_thumbnails(server.public_bucket, *video, *file);
  log_info("Minimax job {} marked as complete_success with media file {}", job.job_token, *file);
  return MarkMinimaxJobSuccessResponse{.media_file_token = *file,
                                       .maybe_duration_millis = video->row.maybe_duration_millis,
                                       .maybe_width = video->row.maybe_frame_width,
                                       .maybe_height = video->row.maybe_frame_height};
}

Result<MarkMinimaxJobSuccessResponse, CommonWebError> mark_minimax_job_success(Call& call,
                                                                               Form<MarkMinimaxJobSuccessForm> form,
                                                                               PathToken<InferenceJobToken> token) {
  TRY(require_internal_api_key(call));
  auto job = TRY(find_job(call.server.mysql, token));
  return has_ended(job) ? answer_for_ended(job) : store_result(call.server, job, form);
}

struct MarkMinimaxJobFailureRequest {
  std::optional<FrontendFailureCategory> maybe_frontend_failure_category;
  std::optional<std::string> maybe_user_failure_reason, maybe_internal_debugging_failure_reason;
  std::optional<uint64_t> execution_duration_millis, inference_duration_millis;
};

// Control characters become spaces.
std::optional<std::string> sanitize_user_failure_reason(const std::string& reason) {
  std::string clean;
  for (unsigned char byte : reason) {
    bool ends_upper_control = clean.ends_with('\xc2') && byte <= 0x9f;  // U+0080 to U+009F
    if (ends_upper_control) clean.back() = ' ';
    else clean += byte < 0x20 || byte == 0x7f ? ' ' : static_cast<char>(byte);
  }
  return trim_or_empty(clean);
}

Result<SimpleGenericJsonSuccess, CommonWebError> mark_minimax_job_failure(Call& call,
                                                                          PathToken<InferenceJobToken> token,
                                                                          MarkMinimaxJobFailureRequest report) {
  TRY(require_internal_api_key(call));
  TRY(find_job(call.server.mysql, token));
  auto user_reason = report.maybe_user_failure_reason.and_then(sanitize_user_failure_reason);
  TRY(log_failure(LogLevel::Error, fmt::format("Error marking minimax job {} failed", *token),
                  mark_first_party_minimax_h3_job_failed(
                      call.server.mysql, token, report.maybe_frontend_failure_category, user_reason,
                      report.maybe_internal_debugging_failure_reason, timings_of(report))));
  log_info("Minimax job {} marked as failed (category: {})", *token, debug(report.maybe_frontend_failure_category));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response obtain_minimax_job_handler(Call& call) { return answer(call, obtain_minimax_job); }
http::Response mark_minimax_job_success_handler(Call& call) { return answer(call, mark_minimax_job_success); }
http::Response mark_minimax_job_failure_handler(Call& call) { return answer(call, mark_minimax_job_failure); }
