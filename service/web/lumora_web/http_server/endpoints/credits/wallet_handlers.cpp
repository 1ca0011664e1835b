/*
 * Gives signed-in users, banned ones included, their primary wallet's token and their credits. The
 * wallet request creates a missing wallet, so it can be repeated and returns the same token. The
 * credits request only reads, and reports zeros when there is no wallet in the namespace.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/wallets/change_wallet_balance.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct GetOrCreateSessionZentileWalletResponse {
  bool success = true;
  WalletToken wallet_token;
};

Result<GetOrCreateSessionZentileWalletResponse, CommonWebError> get_or_create_session_zentile_wallet(Call& call) {
  auto user = TRY(require_user_session_even_if_banned(call)).user_token;
  auto found = TRY(mysql_queries::log_failure(
      LogLevel::Error, fmt::format("Error finding primary zentile wallet for user {}", user),
      mysql_queries::find_primary_wallet_token_for_owner(call.server.mysql, user, PaymentsNamespace::Zentile)));
  // An existing wallet is returned without opening a transaction.
  if (found) return GetOrCreateSessionZentileWalletResponse{.wallet_token = *found};
  // Finds or creates, rather than just creating, because another request of the same user may have
  // made the wallet since the lookup above.
  auto create = [&](mysql::Transaction& transaction) {
    return mysql_queries::find_or_create_primary_wallet(transaction, user, PaymentsNamespace::Zentile);
  };
  auto created =
      TRY(mysql_queries::log_failure(LogLevel::Error, fmt::format("Error creating zentile wallet for user {}", user),
                                     call.server.mysql.transaction(create)));
  return GetOrCreateSessionZentileWalletResponse{.wallet_token = created};
}

struct GetSessionCreditsResponse {
  bool success = true;
  // The zeros are also the whole answer for a user without a wallet. The handler below leaves
  // free_credits at 0 in both cases.
  uint64_t free_credits = 0, monthly_credits = 0, banked_credits = 0, sum_total_credits = 0;
};

Result<GetSessionCreditsResponse, CommonWebError> get_session_credits(Call& call,
                                                                      PathValue<PaymentsNamespace> payments_namespace) {
  auto user = TRY(require_user_session_even_if_banned(call)).user_token;
  auto wallet = mysql_queries::find_primary_wallet_for_owner(call.server.mysql, user, payments_namespace);
  // The result has two layers: this test catches a failed query, and the one on *wallet a query
  // that found no wallet.
  if (!wallet) {
    log_error("Error finding primary wallet for user: {}, error: {}", user, wallet.error().debug());
    return fail(wallet.error());
  }
  if (!*wallet) return GetSessionCreditsResponse{};
  uint64_t monthly = (*wallet)->monthly_credits, banked = (*wallet)->banked_credits;
  // The sum stops at the largest value instead of wrapping round to a small one. Ordinary amounts
  // just add up: 1200 and 300 give 1500.
  return GetSessionCreditsResponse{.monthly_credits = monthly,
                                   .banked_credits = banked,
                                   .sum_total_credits = mysql_queries::saturating_add(monthly, banked)};
}

}  // namespace

http::Response get_or_create_session_zentile_wallet_handler(Call& call) {
  return answer(call, get_or_create_session_zentile_wallet);
}
http::Response get_session_credits_handler(Call& call) { return answer(call, get_session_credits); }
