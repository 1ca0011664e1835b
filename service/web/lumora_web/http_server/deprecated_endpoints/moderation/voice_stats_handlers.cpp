/*
 * Answers two requests for statistics, one about the number of voices and one about how results
 * are split between on-prem and cloud workers. Both handlers first call require_voice_editor, so
 * no query runs for a caller who may not edit the TTS models of other users. Each then makes a
 * single query and wraps its record in a response, and a failed query ends the request through
 * TRY.
 */
#include "schema/database/mysql_queries/queries/voice_stats/voice_stats.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

Result<SessionUserRecord, CommonWebError> require_voice_editor(const Call& call) {
  return require_permission(call, &RolePermissions::can_edit_other_users_tts_models,
                            "user is not allowed to edit user tts");
}

struct GetVoiceCountStatsResponse {
  bool success = true;
  // Flattened, so the counts stand next to success in the JSON. The worker statistics below are
  // nested under their field name instead.
  reflect::Flattened<mysql_queries::VoiceCountStats> counts;
};

Result<GetVoiceCountStatsResponse, CommonWebError> get_voice_count_stats(Call& call) {
  TRY(require_voice_editor(call));
  auto counts = TRY(mysql_queries::get_voice_count_stats(call.server.mysql));
  return GetVoiceCountStatsResponse{.counts = counts};
}

struct GetOnPremWorkerStatsQueryParams {
  std::optional<uint32_t> sample_size;
};

struct GetOnPremWorkerStatsResponse {
  bool success = true;
  mysql_queries::OnPremWorkerStats worker_mix_stats;
};

Result<GetOnPremWorkerStatsResponse, CommonWebError> get_on_prem_worker_stats(
    Call& call, Query<GetOnPremWorkerStatsQueryParams> query) {
  TRY(require_voice_editor(call));
  // An absent size becomes 1000, and others are limited rather than refused: 0 gives 100, and
  // 10001 gives 10000. The U suffixes matter, because std::clamp needs all three arguments to have
  // the same type.
  auto sample_size = std::clamp(query->sample_size.value_or(1000), 100U, 10'000U);
  auto stats = TRY(mysql_queries::get_on_prem_worker_stats(call.server.mysql, sample_size));
  return GetOnPremWorkerStatsResponse{.worker_mix_stats = stats};
}

}  // namespace

http::Response get_voice_count_stats_handler(Call& call) { return answer(call, get_voice_count_stats); }
http::Response get_on_prem_worker_stats_handler(Call& call) { return answer(call, get_on_prem_worker_stats); }
