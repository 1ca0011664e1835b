/*
 * Takes one job from the claim to the announced result. process_single_job first claims the job in
 * the database, so that other workers leave it alone, then synthesizes into local files, uploads
 * them, records the result and marks the job done. details_of gathers the values that both the
 * upload and the database record use, so the two agree on the paths. Each step runs only if the
 * one before succeeded, except that a failed announcement is merely logged.
 */
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job.h"

#include "lib/files/filesys/filesys.h"
#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/log/quota_scope.h"
#include "schema/buckets/bucket_paths/bucket_path_unifier.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/job/deprecated/speech_synth_job/job_steps/synthesize.h"

using namespace mysql_queries;
using bucket_paths::BucketPathUnifier;

static Result<bool> claim(const JobArgs& args, const AvailableSpeechSynthJob& job) {
  log_info("Attempting to grab lock for job: {}", job.inference_job_token);
  // A false answer isn't an error: it means that the lock went to someone else, and the caller
  // then skips the job.
  bool is_ours = TRY(mark_speech_synth_job_pending_and_grab_lock(args.worker.mysql, job.id));
  if (is_ours) log_info("Lock acquired for job: {}", job.inference_job_token);
  else log_warn("Could not acquire job lock for: SpeechSynthJobId({})", job.id);
  return is_ours;
}

// A test request bypasses the cached model record, so that users immediately hear what they changed in a voice.
static bool is_test_request(const AvailableSpeechSynthJob& job) {
  return job.raw_inference_text.starts_with("This is a test request.");
}

static Result<TtsModelForInferenceRecord> query_model_again(const JobArgs& args, const AvailableSpeechSynthJob& job) {
  log_warn("Test request - bypassing TTS model cache and re-querying...");
  auto model = get_tts_model_for_inference(args.worker.mysql, job.model_token);
  // The error is given a prefix, so that the log tells this query from the usual lookup of the
  // model.
  if (!model) return fail("error querying to bypass cache: " + model.error().debug());
  return *std::move(model);
}

static TtsResultDetails details_of(const JobArgs& args, const AvailableSpeechSynthJob& job,
                                   const Synthesis& synthesis) {
  // Both paths derive from this token alone, so a repeated attempt at the same job writes to the
  // same objects.
  const auto& key = job.uuid_idempotency_token;
  // The hash covers the text that was sent to the sidecar, taken from the request and not from the
  // job. An unknown duration is stored as 0. The debug flag comes from the worker's setting,
  // because a debug worker processes only debug requests.
  return {.maybe_pretrained_vocoder_used = synthesis.request.vocoder_type,
          .raw_inference_text_hash_sha2 = sha256_hash_bytes(synthesis.request.inference_text),
          .public_bucket_wav_audio_path = BucketPathUnifier::tts_inference_wav_audio_output_path(key),
          .public_bucket_spectrogram_path = BucketPathUnifier::tts_inference_spectrogram_output_path(key),
          .file_size_bytes = synthesis.metadata.file_size_bytes,
          .duration_millis = synthesis.metadata.duration_millis.value_or(0),
          .is_generated_on_prem = args.worker_details.is_on_prem,
          .generated_by_worker = args.get_worker_name(),
          .is_debug_request = args.worker_details.is_debug_worker};
}

// Each local file is deleted only after its own upload succeeded. If the spectrogram's upload
// fails, the audio is already in the bucket and gone from the disk, but no record refers to it
// yet.
static Result<void> upload(const LegacyBucketClient& bucket, const Synthesis& synthesis,
                           const TtsResultDetails& details) {
  const auto &audio = synthesis.request.output_audio_filename,
             &spectrogram = synthesis.request.output_spectrogram_filename;
  log_info("Audio destination bucket path: {}", quoted_text(details.public_bucket_wav_audio_path));
  log_info("Uploading audio...");
  TRY(bucket.upload_filename_with_content_type(details.public_bucket_wav_audio_path, audio, "audio/wav"));
  filesys::safe_delete_file(audio);

  log_info("Spectrogram destination bucket path: {}", quoted_text(details.public_bucket_spectrogram_path));
  log_info("Uploading spectrogram...");
  TRY(bucket.upload_filename_with_content_type(details.public_bucket_spectrogram_path, spectrogram,
                                               "application/json"));
  filesys::safe_delete_file(spectrogram);
  // The folder goes last, after the files in it.
  filesys::safe_delete_directory(synthesis.folder.path());
  return {};
}

static Result<InsertedTtsResult> complete(const JobArgs& args, const AvailableSpeechSynthJob& job,
                                          const TtsResultDetails& details) {
  log_info("Saving tts inference record...");
  // The result is inserted first because marking the job done needs its token. If the second query
  // fails, the result exists although the job isn't done, and the caller gets the error.
  auto result = TRY(insert_tts_result(args.worker.mysql, job, details));
  log_info("Marking job complete...");
  TRY(mark_speech_synth_job_done(args.worker.mysql, job.id, result.token, details.generated_by_worker));
  log_info("TTS Done. Original text was: {}", job.raw_inference_text);
  return result;
}

// Only logs a failure. The result has already been delivered and must not be generated again.
static void announce(const JobArgs& args, const AvailableSpeechSynthJob& job, const TtsResultToken& result) {
  FirehoseEvent event{.event_type = FirehoseEventType::TtsInferenceCompleted,
                      .maybe_target_entity_token = job.model_token,
                      .maybe_created_entity_token = result.text};
  // Jobs without a known creator are announced too, just without a user.
  if (job.maybe_creator_user_token) event.maybe_target_user_token = job.maybe_creator_user_token->text;
  auto published = publish_firehose_event(args.worker.mysql, event);
  if (!published) log_error("error publishing event: {}", debug(published.error()));
}

JobResult<void> process_single_job(JobArgs& args, const AvailableSpeechSynthJob& job,
                                   TtsModelForInferenceRecord model) {
  logging::QuotaScope quota;
  // Nothing may be generated or written before the claim. Losing it returns success, so that the
  // caller doesn't mark another worker's job as failed.
  if (!TRY(claim(args, job))) return {};
  // The client chose this token, and it becomes part of the result's path. It must not lead to other objects in the
  // bucket.
  if (job.uuid_idempotency_token.contains('/'))
    return fail("the idempotency token contains a slash, so it can't be part of a file name");
  // The model is passed by value, so the fresh record replaces only this job's copy and not the
  // cached one.
  if (is_test_request(job)) model = TRY(query_model_again(args, job));

  auto progress = args.job_progress_reporter.new_tts_inference(job.inference_job_token);
  auto synthesis = TRY(synthesize(args, job, model, progress));
  auto details = details_of(args, job, synthesis);
  progress.log_status("uploading result");
  // The upload precedes the database record, so that a recorded result has both of its files in
  // the bucket.
  TRY(upload(args.public_bucket_client, synthesis, details));
  auto result = TRY(complete(args, job, details));

  // From here on nothing returns an error, since the job is already marked done and a failure
  // would make the caller change its status again.
  announce(args, job, result.token);
  progress.log_status("done");
  log_info(
      "Job SpeechSynthJobId({}) complete success! Downloaded, ran inference, and uploaded. Saved model record: {}, "
      "Result Token: {}",
      job.id, result.id, result.token);
  return {};
}
