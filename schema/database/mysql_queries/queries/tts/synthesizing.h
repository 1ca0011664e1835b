#pragma once
// Queries of the speech worker, for its jobs, their voices and the results.
#include "schema/database/mysql_queries/job_tables.h"
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- jobs ----

struct AvailableSpeechSynthJob {
  uint64_t id;
  std::string inference_job_token;
  std::string uuid_idempotency_token;
  std::string model_token;
  std::string raw_inference_text;
  int32_t max_duration_seconds;
  std::string creator_ip_address;
  std::optional<UserToken> maybe_creator_user_token;
  Visibility creator_set_visibility;
  int32_t attempt_count;
};
// Lists the jobs that are due. Rows that can't be read are left out, with a warning in the log.
Result<std::vector<AvailableSpeechSynthJob>> list_available_speech_synth_jobs(Transactor db, uint32_t limit,
                                                                              bool is_debug_worker,
                                                                              bool sort_by_priority);
Result<std::vector<AvailableSpeechSynthJob>> list_available_speech_synth_jobs_with_minimum_priority(
    Transactor db, uint8_t minimum_priority, uint32_t limit, bool is_debug_worker);

// Claims the job for the caller. Returns false if another worker has claimed it.
Result<bool> mark_speech_synth_job_pending_and_grab_lock(const mysql::Pool& pool, uint64_t id);
Result<void> mark_speech_synth_job_done(Transactor db, uint64_t id, const TtsResultToken& result,
                                        std::string_view worker);

struct SpeechSynthJobFailure {
  std::string_view reason;      // for the user
  std::string internal_reason;  // cut to 255 bytes
  std::string worker;
};
// Schedules another attempt in a minute, or marks the job as dead if it has used up its attempts.
Result<void> mark_speech_synth_job_failure(Transactor db, const AvailableSpeechSynthJob& job,
                                           const SpeechSynthJobFailure& failure, int32_t max_attempts);
Result<void> mark_speech_synth_job_permanently_dead(Transactor db, uint64_t id, const SpeechSynthJobFailure& failure);

// ---- voices ----

struct TtsModelForInferenceRecord {
  std::string model_token;
  std::string title;
  std::string private_bucket_hash;
  std::optional<std::string> text_pipeline_type;
  std::optional<std::string> maybe_default_pretrained_vocoder;
  bool use_default_mel_multiply_factor;
  std::optional<double> maybe_custom_mel_multiply_factor;
  std::optional<std::string> maybe_custom_vocoder_token;
  std::optional<std::string> maybe_custom_vocoder_private_bucket_hash;  // present if the token is
  DateTime created_at;
};
struct TtsModelForInferenceError {
  enum Kind : uint8_t { ModelNotFound, ModelDeleted, DatabaseError } kind;
  std::string reason = {};  // of a DatabaseError
  std::string debug() const;
};
Result<TtsModelForInferenceRecord, TtsModelForInferenceError> get_tts_model_for_inference(Transactor db,
                                                                                          std::string_view token);

// ---- results ----

struct TtsResultDetails {
  pretrained::VocoderType maybe_pretrained_vocoder_used;
  std::string raw_inference_text_hash_sha2;  // despite its name, the hash of the text that was spoken
  std::string public_bucket_wav_audio_path;
  std::string public_bucket_spectrogram_path;
  uint64_t file_size_bytes;
  uint64_t duration_millis;
  bool is_generated_on_prem;
  std::string generated_by_worker;
  bool is_debug_request;
};
struct InsertedTtsResult {
  uint64_t id;
  TtsResultToken token;
};
// Inserts the result. If the job has a creator, the result also gets the next number from that user's counter.
Result<InsertedTtsResult> insert_tts_result(const mysql::Pool& pool, const AvailableSpeechSynthJob& job,
                                            const TtsResultDetails& details);

}  // namespace mysql_queries
