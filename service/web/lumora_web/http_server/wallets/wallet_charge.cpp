#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"

#include "lib/log/log.h"
#include "lib/result/match.h"

using mysql_queries::WalletSpendError;

static Result<WalletDeduction, WalletSpendError> try_wallet_deduction(
    const mysql::Pool& mysql, const UserToken& owner, const std::optional<std::string>& maybe_entity_ref,
    uint64_t cost) {
  return mysql.transaction([&](mysql::Transaction& transaction) -> Result<WalletDeduction, WalletSpendError> {
    auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, owner, PaymentsNamespace::Zentile));
    auto charge = mysql_queries::try_to_spend_wallet_balance(transaction, wallet, cost, maybe_entity_ref);
    if (!charge)
      log_error("Failed to deduct {} credits from wallet {} for user {} : {}", cost, wallet, owner,
                charge.error().debug());
    return charge;
  });
}

static CommonWebError web_error_of(const WalletSpendError& error) {
  auto database_failure = [](std::string_view step, const auto& cause, const std::string& shown) {
    log_error("SQL error ({}) in attempt_wallet_deduction: {}", step, shown);
    return CommonWebError(cause);
  };
  return match(
      error.reason,
      [](const WalletSpendError::InvalidAmountToSpend&) {
        log_error("invalid spend amount charged");
        return CommonWebError(CommonWebError::PaymentRequired);
      },
      [](const WalletSpendError::InsufficientBalance& balance) {
        log_error("payment is required - requested: {}, available: {}", balance.requested_to_spend_amount,
                  balance.available_amount);
        return CommonWebError(CommonWebError::PaymentRequired);
      },
      [&](const mysql_queries::SelectExactlyOneError& cause) {
        return database_failure("select", cause, cause.debug());
      },
      [&](const mysql_queries::SelectOptionalRecordError& cause) {
        return database_failure("select optional", cause, cause.debug());
      },
      [&](const DatabaseError& cause) { return database_failure("query", cause, debug(cause)); });
}

Result<WalletDeduction, CommonWebError> attempt_wallet_deduction_else_common_web_error(
    const mysql::Pool& mysql, const UserToken& owner, std::optional<std::string> maybe_entity_ref, uint64_t cost) {
  auto charge = try_wallet_deduction(mysql, owner, maybe_entity_ref, cost);
  if (!charge) return fail(web_error_of(charge.error()));
  return *std::move(charge);
}

Result<void, CommonWebError> refund_wallet_after_api_failure(const mysql::Pool& mysql,
                                                             const WalletLedgerEntryToken& charge) {
  auto refund = mysql.transaction(
      [&](mysql::Transaction& transaction) { return mysql_queries::try_to_refund_ledger_entry(transaction, charge); });
  if (!refund) {
    log_error("Failed to refund ledger entry {} after API failure: {}", charge, refund.error().debug());
    return fail(refund.error());
  }
  if (const auto& summary = *refund)
    log_info("Refunded {} credits after API failure (ledger {} → refund ledger {}).", summary->credits_refunded, charge,
             summary->refund_ledger_entry_token);
  else log_info("Ledger entry {} was already refunded; no action needed.", charge);
  return {};
}
