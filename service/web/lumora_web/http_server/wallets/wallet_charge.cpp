/*
 * Charges credits to a user's primary wallet and gives them back when the request fails
 * afterwards. The token of the ledger entry links both halves: charging yields it and refunding
 * needs it. Charges whose refund is still open are kept in server.owed_refunds. A charge enters
 * that list before its refund is tried, or when its commit is in doubt, and leaves it once it is
 * settled or given up. retry_owed_refunds() works through what remains, and give_up_owed_refunds()
 * empties the list at shutdown.
 */
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"

#include "lib/log/log.h"
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::WalletRefundError;
using mysql_queries::WalletSpendError;

// ---- charging ----

static Result<WalletDeduction, WalletSpendError> try_wallet_deduction(
    const ServerState& server, const UserToken& owner, const std::optional<std::string>& maybe_entity_ref,
    uint64_t cost) {
  // Lives outside the lambda to outlast a failed transaction. If it is set, the spending itself
  // worked and the failure came later.
  std::optional<WalletLedgerEntryToken> written;
  auto spend = [&](mysql::Transaction& transaction) -> Result<WalletDeduction, WalletSpendError> {
    auto wallet = TRY(mysql_queries::find_or_create_primary_wallet(transaction, owner, PaymentsNamespace::Zentile));
    auto charge = mysql_queries::try_to_spend_wallet_balance(transaction, wallet, cost, maybe_entity_ref);
    if (charge) written = charge->ledger_entry_token;
    else
      log_error("Failed to deduct {} credits from wallet {} for user {} : {}", cost, wallet, owner,
                charge.error().debug());
    return charge;
  };
  // After a failed commit it is unknown whether the charge exists, and listing it suits both
  // cases: an existing one gets refunded, and a missing one is dropped as LedgerEntryNotFound.
  auto charge = server.mysql.transaction(spend);
  // The commit may have succeeded although its response was lost.
  if (!charge && written) server.owed_refunds.add(*written);
  return charge;
}

// An invalid amount and a low balance both end as PaymentRequired, so only the log tells them
// apart. Database errors keep their cause, which determines the web error.
static CommonWebError web_error_of(const WalletSpendError& error) {
  // The caller passes the printed cause, because the error types are printed in different ways.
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
    const ServerState& server, const UserToken& owner, std::optional<std::string> maybe_entity_ref, uint64_t cost) {
  auto charge = try_wallet_deduction(server, owner, maybe_entity_ref, cost);
  if (!charge) return fail(web_error_of(charge.error()));
  return *std::move(charge);
}

// Only reads: it neither reserves credits nor creates a wallet. A charge that follows can still
// fail if the balance changes in between.
Result<void, CommonWebError> require_balance(const ServerState& server, const UserToken& owner, uint64_t credits) {
  auto wallet = mysql_queries::find_primary_wallet_for_owner(server.mysql, owner, PaymentsNamespace::Zentile);
  if (!wallet) return fail(web_error_of(wallet.error()));
  // Both kinds of credits count, so 30 banked and 20 monthly ones cover 50 but not 51. A user
  // without a wallet has 0, which is enough only for a price of 0.
  uint64_t available = *wallet ? (*wallet)->banked_credits + (*wallet)->monthly_credits : 0;
  if (available >= credits) return {};
  return fail(web_error_of(WalletSpendError::InsufficientBalance{credits, available}));
}

// ---- refunding ----

// Returns whether it is pointless to try again: the ledger entry doesn't exist, or is not a charge. Other errors may be
// due to a lost connection, even if a wallet "isn't found".
static bool is_final(const WalletRefundError& error) {
  // settle() forgets a charge on these errors. Adding one here that may pass by itself would lose
  // the refund.
  return std::holds_alternative<WalletRefundError::LedgerEntryNotFound>(error.reason) ||
         std::holds_alternative<WalletRefundError::NotADeductEntry>(error.reason);
}

// Refunds the charge, unless its job exists. The commit of the job's row may have succeeded although its response was
// lost, and then the user gets the result. If this can't be determined, the charge is refunded.
static Result<void, WalletRefundError> refund_unless_job_exists(const mysql::Pool& mysql,
                                                                const WalletLedgerEntryToken& charge) {
  // An empty result of the transaction has two meanings, an existing job or an earlier refund.
  // This tells them apart for the log.
  bool has_job = false;
  auto refund = [&](mysql::Transaction& transaction) {
    // Looked up in the transaction of the refund, and set again whenever the lambda runs.
    has_job = mysql_queries::ledger_entry_names_a_job(transaction, charge).value_or(false);
    return has_job ? std::nullopt : mysql_queries::try_to_refund_ledger_entry(transaction, charge);
  };
  if (auto summary = TRY(mysql.transaction(refund)))
    log_info("Refunded {} credits after API failure (ledger {} → refund ledger {}).", summary->credits_refunded, charge,
             summary->refund_ledger_entry_token);
  else if (has_job) log_warn("Ledger entry {} was not refunded, because its job was recorded after all.", charge);
  else log_info("Ledger entry {} was already refunded; no action needed.", charge);
  return {};
}

static Result<void, WalletRefundError> settle(const ServerState& server, const WalletLedgerEntryToken& charge) {
  auto refunded = refund_unless_job_exists(server.mysql, charge);
  // A charge whose job exists counts as settled too. After other errors it stays in the list for
  // the next retry.
  if (refunded || is_final(refunded.error())) server.owed_refunds.remove(charge);
  return refunded;
}

Result<void, CommonWebError> refund_wallet_after_api_failure(const ServerState& server,
                                                             const WalletLedgerEntryToken& charge) {
  server.owed_refunds.add(charge);  // first, because the server may stop while this waits for the database
  auto refunded = settle(server, charge);
  if (refunded) return {};
  log_error("Failed to refund ledger entry {} after API failure: {}", charge, refunded.error().debug());
  // The caller gets an error, but unless it is final the charge is still listed and will be tried
  // again.
  return fail(refunded.error());
}

// Nothing is paid back here. The log line is what staff have to go by, so it must name the charge
// before the list forgets it.
static void give_up(const ServerState& server, const WalletLedgerEntryToken& charge, std::string_view reason) {
  log_error("Gave up refunding ledger entry {}, so staff must refund it: {}", charge, reason);
  server.owed_refunds.remove(charge);
}

void retry_owed_refunds(const ServerState& server, std::chrono::seconds patience) {
  // Both branches can remove entries from owed_refunds, so the loop relies on list() returning a
  // copy.
  for (const auto& [charge, since] : server.owed_refunds.list()) {
    // With a patience of 600 seconds, a charge listed for 599 is tried once more, and one listed
    // for 600 is given up without another try.
    if (runtime::Clock::now() - since >= patience)
      give_up(server, charge, "the database has been failing for too long");
    else (void)settle(server, charge);
  }
}

// Makes no last attempt, however recent a charge is. It must run after requests and retries have
// ended, since charges that are added later wouldn't be reported.
void give_up_owed_refunds(const ServerState& server) {
  for (const auto& [charge, since] : server.owed_refunds.list()) give_up(server, charge, "the server is shutting down");
}
