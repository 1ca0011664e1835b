#include "lib/json/naive_date_time.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

namespace {

// The queues of models that this system no longer runs itself. Front ends still request them and get these fixed
// numbers.
struct ByQueueStats {
  uint64_t pending_tacotron2_jobs = 1'037'783;
  uint64_t pending_voice_designer = 0;
  uint64_t pending_rvc_jobs = 288'922;
  uint64_t pending_svc_jobs = 27'417;
  uint64_t pending_stable_diffusion = 0;
  uint64_t pending_face_animation_jobs = 0;
  uint64_t pending_lumora_studio = 0;
  uint64_t pending_acting_face = 0;
};

struct ModernInferenceQueueStats {
  uint64_t total_pending_job_count = 2'409'539, pending_job_count = 2'409'539;
  ByQueueStats by_queue;
};

struct LegacyQueueDetails {
  uint64_t pending_job_count = 0;
};

struct GetUnifiedQueueStatsSuccessResponse {
  bool success = true;
  NaiveDateTime cache_time{utc_now()};
  uint64_t refresh_interval_millis = 15'000;
  ModernInferenceQueueStats inference;
  LegacyQueueDetails legacy_tts;
};

Result<GetUnifiedQueueStatsSuccessResponse, CommonWebError> get_unified_queue_stats(Call&) {
  return GetUnifiedQueueStatsSuccessResponse{};
}

}  // namespace

http::Response get_unified_queue_stats_handler(Call& call) { return answer(call, get_unified_queue_stats); }
