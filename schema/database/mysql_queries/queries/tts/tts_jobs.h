#pragma once
// Jobs of the older voice models, which generate speech or import an uploaded voice.
#include "lib/mysql/mysql.h"

namespace mysql_queries {

struct PendingCountResult {
  int64_t seconds_since_first;  // the age of the pending job with the smallest id, or 0
  int64_t pending_count;
  int64_t pending_priority_nonzero_count;
  int64_t pending_priority_gt_one_count;
  int64_t attempt_failed_count;
};
Result<PendingCountResult, DatabaseError> get_pending_speech_synth_job_detailed_stats(Transactor db);

enum class KillAction : uint8_t { AllPending, AllPendingAndFailed, ZeroPriorityPending };
constexpr auto words_of(KillAction) { return words("all_pending", "all_pending_and_failed", "zero_priority_pending"); }
Result<void, DatabaseError> kill_speech_synth_jobs(Transactor db, KillAction action);

struct TtsUploadModelJobStatusRecord {
  std::string job_token;
  std::string status;
  int32_t attempt_count;
  std::optional<std::string> maybe_model_token;  // of the new voice
  DateTime created_at;
  DateTime updated_at;
};
Result<std::optional<TtsUploadModelJobStatusRecord>, DatabaseError> get_tts_model_upload_job_status(
    Transactor db, std::string_view job_token);

}  // namespace mysql_queries
