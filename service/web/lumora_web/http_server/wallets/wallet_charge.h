#pragma once
// Generations are paid from the user's credits before the order is sent to a provider, and refunded if the provider
// rejects it:
//
//   auto charge = TRY(attempt_wallet_deduction_else_common_web_error(server, user.token, job_token.text, cost));
//   ...
//   TRY(refund_wallet_after_api_failure(server, charge.ledger_entry_token));
#include "lib/runtime/client.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

class ServerState;

using WalletDeduction = mysql_queries::WalletSpend;

// Charges the user. Fails with 402 if the credits don't suffice, and for a cost of 0, so don't call this for free work.
// Each call charges again, so reject repeated requests first.
Result<WalletDeduction, CommonWebError> attempt_wallet_deduction_else_common_web_error(
    const ServerState& server, const UserToken& owner, std::optional<std::string> maybe_entity_ref, uint64_t cost);

// Fails with 402 if the user has fewer than `credits`. Charges nothing: this is for an order that costs us something
// before its price is known.
Result<void, CommonWebError> require_balance(const ServerState& server, const UserToken& owner, uint64_t credits);

// Runs all work between charging the user and inserting the job's row, even if the client disconnects. Converts an
// exception into an error, because it would otherwise skip the refund that follows.
template <class Work>
std::invoke_result_t<Work> do_paid_work(Work&& work) {
  runtime::ignore_disconnect();
  try {
    return work();
  } catch (const std::exception& error) {
    return fail(CommonWebError::from_error_with_message("uncaught exception while submitting or recording a generation",
                                                        Error(error.what())));
  }
}

// Refunds the charge, but only once if called repeatedly, and not if the job that it names was stored after all. If the
// database fails, this fails, too, but the refund is still owed and retry_owed_refunds() tries it again.
Result<void, CommonWebError> refund_wallet_after_api_failure(const ServerState& server,
                                                             const WalletLedgerEntryToken& charge);

// Tries each owed refund once more. Those that have been owed for longer than `patience` are logged and left to staff
// instead.
void retry_owed_refunds(const ServerState& server, std::chrono::seconds patience = std::chrono::minutes(10));
// Logs all owed refunds. Call this when the server stops.
void give_up_owed_refunds(const ServerState& server);
