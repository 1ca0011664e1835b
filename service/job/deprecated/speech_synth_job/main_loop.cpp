/*
 * Takes due jobs from the database in batches and passes each through several gates: its model
 * record must be found, the model must be at hand or worth loading, and after a failed job the
 * sidecar is checked again. Only then does process_single_job run. Failures are written to the
 * job's row and the loop goes on, while a skipped job stays in the queue for a later batch.
 * JobLoop drives this through the two lambdas in main_loop.
 */
#include "service/job/deprecated/speech_synth_job/main_loop.h"

#include "lib/jobs_common/job_loop.h"
#include "service/job/deprecated/speech_synth_job/job_steps/health_check_trap.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job.h"
#include "service/job/deprecated/speech_synth_job/job_steps/slow_down.h"

using namespace mysql_queries;
using ModelStateError = TtsModelForInferenceError;

namespace {

struct ModelState {
  TtsModelForInferenceRecord model_record;
  bool is_downloaded, is_in_memory;

  static Result<ModelState, ModelStateError> query_model_and_check_filesystem(const JobArgs& args,
                                                                              const std::string& model_token);
};

Result<ModelState, ModelStateError> ModelState::query_model_and_check_filesystem(const JobArgs& args,
                                                                                 const std::string& model_token) {
  // A cached record can hide changes of the row until the entry expires.
  auto record = args.tts_model_record_cache.copy_without_bump_if_unexpired(model_token);
  if (!record) {
    log_info("Looking up TTS model record by token: {}", model_token);
    record = TRY(get_tts_model_for_inference(args.worker.mysql, model_token));
    args.tts_model_record_cache.store_copy(model_token, *record);
  }
  auto file = args.semi_persistent_cache.tts_synthesizer_model_path(record->model_token);
  // With an error code, exists doesn't throw, and a path that can't be examined counts as not
  // downloaded.
  std::error_code ignored;
  return ModelState{*record, std::filesystem::exists(file, ignored), args.virtual_model_lfu.in_cache(file)};
}

void mark_failed(const JobArgs& args, const AvailableSpeechSynthJob& job, const SpeechSynthJobFailure& failure) {
  (void)mark_speech_synth_job_failure(args.worker.mysql, job, failure, args.common_env.job_max_attempts);
}

void handle_model_error(const JobArgs& args, const AvailableSpeechSynthJob& job, const ModelStateError& error) {
  // Indexed by error.kind, so the order must match its enumerators.
  constexpr auto reasons = words("model was not found", "model has been deleted", "unknown database error");
  log_error("TTS model fetch and state check error: {}, reason: {}", job.model_token, error.debug());
  SpeechSynthJobFailure failure{reasons[error.kind], "model error: " + error.debug(), args.get_worker_name()};
  args.job_progress_reporter.new_tts_inference(job.inference_job_token).log_status(failure.reason);
  // A database error may pass, so the job can be tried again. A missing or deleted model is
  // treated as final, however many attempts are left.
  if (error.kind == ModelStateError::DatabaseError) return mark_failed(args, job, failure);

  log_warn("Marking job permanently dead: {} because: {}", job.inference_job_token, error.debug());
  (void)mark_speech_synth_job_permanently_dead(args.worker.mysql, job.id, failure);
}

// If this returns false, the job stays in the queue unchanged.
bool is_ready_or_worth_loading(JobArgs& args, const ModelState& state) {
  if (state.is_downloaded && state.is_in_memory) return true;
  const auto& model = state.model_record;
  log_warn("Model isn't ready: {} (downloaded = {}), (in memory = {})", model.model_token, state.is_downloaded,
           state.is_in_memory);
  auto& [memory, disk] = args.cache_miss_strategizers;
  // The disk is asked about first: a model that is neither on disk nor in memory counts as a miss
  // for the disk only. One miss can be refused and a later one for the same model accepted.
  if ((state.is_downloaded ? memory : disk).cache_miss(model.model_token)) return true;
  log_warn("Skipping TTS due to cold cache: {} ({})", model.model_token, model.title);
  return false;
}

Result<void> handle_job_error(const JobArgs& args, const AvailableSpeechSynthJob& job,
                              const ProcessSingleJobError& error) {
  log_warn("Failure to process job: {}", error.debug());
  record_failure_and_maybe_slow_down(args.worker.job_stats, args.worker.stop_flag);
  mark_failed(args, job, {"failure processing job", "job error: " + error.debug(), args.get_worker_name()});
  // The job is already marked at this point. If the deletion fails, its error ends the batch.
  if (error.is_filesystem_full) return delete_tts_synthesizers_from_cache(args.semi_persistent_cache);
  return {};
}

Result<void> process_jobs(JobArgs& args, const std::vector<AvailableSpeechSynthJob>& jobs, bool check_health_first) {
  const auto& stop_flag = args.worker.stop_flag;
  const auto& sidecar = args.http_clients.tts_sidecar_health_check_client;
  if (check_health_first) maybe_block_on_sidecar_health_check(sidecar, stop_flag);

  bool last_job_failed = false;
  for (const auto& job : jobs) {
    auto state = ModelState::query_model_and_check_filesystem(args, job.model_token);
    if (!state) handle_model_error(args, job, state.error());
    // Neither case touches last_job_failed: such a job says nothing about the sidecar, and an
    // earlier failure still leads to a health check before the next job that runs.
    if (!state || !is_ready_or_worth_loading(args, *state)) continue;
    if (last_job_failed) maybe_block_on_sidecar_health_check(sidecar, stop_flag);
    // The health check also returns when the worker is stopping, so the flag is read after it and
    // before another job is started.
    if (stop_flag.is_set()) break;

    auto outcome = process_single_job(args, job, state->model_record);
    last_job_failed = !outcome;
    if (outcome) args.worker.job_stats.increment_success_count();
    else TRY(handle_job_error(args, job, outcome.error()));
  }
  return {};
}

}  // namespace

void main_loop(JobArgs& args) {
  auto pick = [&](bool sort_by_priority) {
    auto limit = args.common_env.job_batch_size;
    bool is_debug = args.worker_details.is_debug_worker;
    // With a minimum priority set, sort_by_priority has no effect.
    if (auto minimum = args.maybe_minimum_priority)
      return list_available_speech_synth_jobs_with_minimum_priority(args.worker.mysql, *minimum, limit, is_debug);
    return list_available_speech_synth_jobs(args.worker.mysql, limit, is_debug, sort_by_priority);
  };
  bool is_first_batch = true;
  // The exchange yields true once, so only the first batch starts with a health check.
  auto process = [&](const auto& jobs) { return process_jobs(args, jobs, std::exchange(is_first_batch, false)); };
  JobLoop loop(args.common_env, {.idle_line = "No TTS jobs picked up from database!",
                                 .level_of_failed_picks = LogLevel::Warn,
                                 .empty_pick_resets_back_off = false});
  loop.run(args.worker.stop_flag, pick, process);
}
