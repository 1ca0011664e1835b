/*
 * Reports which build runs on which host. Both values come from get_server_info(), and the request
 * itself has no influence on the answer.
 */
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"

namespace {

struct PublicInfoResponse {
  bool success = true;
  std::string server_build_sha, server_hostname;
};

Result<PublicInfoResponse, CommonWebError> get_public_info(Call& call) {
  auto info = get_server_info(call.server);
  return PublicInfoResponse{.server_build_sha = info.build_sha, .server_hostname = info.hostname};
}

}  // namespace

http::Response get_public_info_handler(Call& call) { return answer(call, get_public_info); }
