#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/session/user_features.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct RedeemBetaKeyRequest {
  std::string beta_key;
};

std::unexpected<CommonWebError> already_redeemed() {
  return fail(CommonWebError::bad_input("beta key already redeemed"));
}

Result<SimpleGenericJsonSuccess, CommonWebError> redeem_beta_key(Call& call, RedeemBetaKeyRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(call.server.rate_limiters.logged_out.rate_limit_request(call.request));  // makes it hard to guess keys
  const auto& mysql = call.server.mysql;
  auto key = TRY(mysql_queries::log_failure(LogLevel::Warn, "Error getting beta key by value",
                                            mysql_queries::get_beta_key_by_value(mysql, request.beta_key)));
  if (!key) return fail(CommonWebError(CommonWebError::NotFound));
  if (key->maybe_redeemer_user_token || key->maybe_redeemed_at) return already_redeemed();

  auto redeemed = mysql.transaction([&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    TRY(enroll_in_studio(transaction, get_request_ip(call.request), user.user_token));
    if (!TRY(mysql_queries::redeem_beta_key(transaction, request.beta_key, user.user_token))) return already_redeemed();
    return {};
  });
  if (!redeemed) {
    log_warn("Could not redeem beta key: {}", redeemed.error().debug());
    return fail(redeemed.error());
  }
  call.server.session_checker.try_delete_session_cache(call.request);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response redeem_beta_key_handler(Call& call) { return answer(call, redeem_beta_key); }
