#pragma once
// What a user asks for is paid from their credits before a provider gets the work, and given back if it refuses:
//
//   auto charge = TRY(attempt_wallet_deduction_else_common_web_error(server, user.token, job_token.text, cost));
//   ...
//   TRY(refund_wallet_after_api_failure(server, charge.ledger_entry_token));
#include "lib/runtime/client.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

class ServerState;

using WalletDeduction = mysql_queries::WalletSpend;

// 402 when the credits don't suffice, and for a cost of 0, which callers don't charge. Every call charges again: refuse
// a repeated request before it.
Result<WalletDeduction, CommonWebError> attempt_wallet_deduction_else_common_web_error(
    const ServerState& server, const UserToken& owner, std::optional<std::string> maybe_entity_ref, uint64_t cost);

// The same refusal, but nothing is charged yet: for an order that costs us something before its price is known.
Result<void, CommonWebError> require_balance(const ServerState& server, const UserToken& owner, uint64_t credits);

// What is done for a charge, up to where a job's row names it, whether the client stays or not. An exception becomes an
// error too: it would pass by the refund that follows.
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

// Gives the charge back once, however often it is called, unless the job that it names was recorded after all. When the
// database fails, so does this, but the refund stays owed and is tried again beside the requests.
Result<void, CommonWebError> refund_wallet_after_api_failure(const ServerState& server,
                                                             const WalletLedgerEntryToken& charge);

// Tries each once. What has been owed for longer than that is logged and left to staff.
void retry_owed_refunds(const ServerState& server, std::chrono::seconds patience = std::chrono::minutes(10));
// Logs them all, for a server that stops.
void give_up_owed_refunds(const ServerState& server);
