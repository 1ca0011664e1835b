#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"

namespace {

struct StatusAlertResponse {
  bool success = true;
  std::optional<AppStateStatusAlertInfo> maybe_alert;
  uint64_t refresh_interval_millis = 60'000;
};

Result<StatusAlertResponse, CommonWebError> status_alert(Call& call) {
  return StatusAlertResponse{.maybe_alert = get_status_alert(call.server.feature_flags)};
}

}  // namespace

http::Response status_alert_handler(Call& call) { return answer(call, status_alert); }
