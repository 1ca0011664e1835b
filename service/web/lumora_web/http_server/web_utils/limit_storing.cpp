/*
 * Chooses a limiter by whether the caller is logged in, and counts the request under the route and
 * the caller, as in "/v1/prompts/create:" followed by the user's token or a key made from the
 * address.
 */
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"

#include "lib/deprecated/http_server_common/request.h"
#include "service/web/lumora_web/state/server_state.h"

Result<void, CommonWebError> limit_storing(const Call& call, const std::optional<SessionUserRecord>& user) {
  const auto& limiters = call.server.rate_limiters;
  const auto& limiter = user ? limiters.api_high_priority : limiters.logged_out;
  // Comes before the counting, so such requests don't use up the limit.
  if (limiter.is_bypassed_by(call.request)) return {};
  auto client = user ? user->user_token.text : client_key_of_address(get_request_ip(call.request));
  TRY(limiter.rate_limit_client(fmt::format("{}:{}", call.request.route, client)));
  return {};
}
