// Endpoints for wallets and their ledgers. Those that only read don't fail if a token is unknown.
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct ListUserWalletsResponse {
  bool success = true;
  std::vector<mysql_queries::UserWalletForModerationResult> wallets;
};

Result<ListUserWalletsResponse, CommonWebError> list_user_wallets(Call& call, PathToken<UserToken> user) {
  TRY(require_moderator(call));
  auto wallets = TRY(log_failure(LogLevel::Warn, "list_user_wallets error",
                                 mysql_queries::list_user_wallets_for_moderation(call.server.mysql, user)));
  return ListUserWalletsResponse{.wallets = std::move(wallets)};
}

struct ModeratorGetWalletResponse {
  bool success = true;
  std::optional<mysql_queries::WalletForModeration> maybe_wallet;
};

Result<ModeratorGetWalletResponse, CommonWebError> moderator_get_wallet(Call& call, PathToken<WalletToken> token) {
  TRY(require_moderator(call));
  auto wallet = TRY(log_failure(LogLevel::Warn, "moderator_get_wallet error",
                                mysql_queries::get_wallet_for_moderation(call.server.mysql, token)));
  return ModeratorGetWalletResponse{.maybe_wallet = std::move(wallet)};
}

struct ModeratorCreateWalletForUserRequest {
  std::optional<UserToken> user_token;
  std::optional<PaymentsNamespace> payments_namespace;
};

struct ModeratorCreateWalletForUserResponse {
  bool success = true;
  WalletToken wallet_token;
};

// Returns the user's primary wallet if there is one already.
Result<ModeratorCreateWalletForUserResponse, CommonWebError> moderator_create_wallet_for_user(
    Call& call, ModeratorCreateWalletForUserRequest request) {
  TRY(require_moderator(call));
  if (!request.user_token) return fail(CommonWebError::bad_input("user_token is required"));
  const auto& owner = *request.user_token;
  auto names = TRY(log_failure(LogLevel::Warn, "moderator_create_wallet_for_user user lookup error",
                               mysql_queries::get_username_by_user_token(call.server.mysql, owner)));
  if (!names) return fail(CommonWebError::bad_input("User not found"));

  auto payments_namespace = request.payments_namespace.value_or(PaymentsNamespace::Zentile);
  ModeratorCreateWalletForUserResponse response;
  auto find_or_create = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    response.wallet_token =
        TRY(log_failure(LogLevel::Error, "Error creating wallet for user " + owner.text,
                        mysql_queries::find_or_create_primary_wallet(transaction, owner, payments_namespace)));
    return {};
  };
  TRY(make_change(call, find_or_create,
                  {LogLevel::Error, "Error starting MySQL transaction", "Error committing MySQL transaction"}));
  return response;
}

struct ModeratorAddBankedBalanceToWalletRequest {
  uint16_t credits;
};

Result<SimpleGenericJsonSuccess, CommonWebError> moderator_add_banked_balance_to_wallet(
    Call& call, PathToken<WalletToken> wallet, ModeratorAddBankedBalanceToWalletRequest request) {
  auto moderator = TRY(require_moderator(call));
  log_info("Moderator {} adding {} banked credits to wallet {}", moderator.user_token, request.credits, *wallet);
  auto add = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    TRY(log_failure(LogLevel::Warn, "moderator_add_banked_balance_to_wallet error",
                    mysql_queries::add_durable_banked_balance_to_wallet(
                        transaction, wallet, request.credits, std::nullopt, WalletLedgerEntryType::StaffAddBanked)));
    return {};
  };
  TRY(make_audited_change(call, staff_action(call, moderator, StaffAuditAction::AddWalletBankedBalance, *wallet), add,
                          {.begin = "moderator_add_banked_balance_to_wallet transaction begin error",
                           .commit = "moderator_add_banked_balance_to_wallet commit error"}));
  return SimpleGenericJsonSuccess{};
}

// ---- Ledgers ----

struct ModeratorGetWalletLedgerEntryResponse {
  bool success = true;
  std::optional<mysql_queries::WalletLedgerEntryForModeration> maybe_entry;
};

Result<ModeratorGetWalletLedgerEntryResponse, CommonWebError> moderator_get_wallet_ledger_entry(
    Call& call, PathToken<WalletLedgerEntryToken> token) {
  TRY(require_moderator(call));
  auto entry = TRY(log_failure(LogLevel::Warn, "moderator_get_wallet_ledger_entry error",
                               mysql_queries::get_wallet_ledger_entry_for_moderation(call.server.mysql, token)));
  return ModeratorGetWalletLedgerEntryResponse{.maybe_entry = std::move(entry)};
}

struct ListWalletLedgerEntriesByWalletResponse {
  bool success = true;
  std::vector<mysql_queries::WalletLedgerEntryForModerationResult> entries;
};

Result<ListWalletLedgerEntriesByWalletResponse, CommonWebError> list_wallet_ledger_entries_by_wallet(
    Call& call, PathToken<WalletToken> wallet) {
  TRY(require_moderator(call));
  auto entries = TRY(log_failure(LogLevel::Warn, "list_wallet_ledger_entries_by_wallet error",
                                 mysql_queries::list_wallet_ledger_entries_by_wallet(call.server.mysql, wallet)));
  return ListWalletLedgerEntriesByWalletResponse{.entries = std::move(entries)};
}

}  // namespace

http::Response list_user_wallets_handler(Call& call) { return answer(call, list_user_wallets); }
http::Response moderator_get_wallet_handler(Call& call) { return answer(call, moderator_get_wallet); }
http::Response moderator_create_wallet_for_user_handler(Call& call) {
  return answer(call, moderator_create_wallet_for_user);
}
http::Response moderator_add_banked_balance_to_wallet_handler(Call& call) {
  return answer(call, moderator_add_banked_balance_to_wallet);
}
http::Response moderator_get_wallet_ledger_entry_handler(Call& call) {
  return answer(call, moderator_get_wallet_ledger_entry);
}
http::Response list_wallet_ledger_entries_by_wallet_handler(Call& call) {
  return answer(call, list_wallet_ledger_entries_by_wallet);
}
