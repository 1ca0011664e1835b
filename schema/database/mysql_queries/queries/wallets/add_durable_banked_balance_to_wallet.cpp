/*
 * Credits a wallet in two ways: banked credits are added to the balance, monthly ones replace it.
 * Both functions lock and read the wallet first, compute the new balances from that row, and let
 * `change_wallet_balance` store them with a ledger entry. An unknown wallet fails at the lock,
 * before anything is written.
 */
#include "schema/database/mysql_queries/queries/wallets/change_wallet_balance.h"

namespace mysql_queries {

Result<WalletUpdateSummary> add_durable_banked_balance_to_wallet(
    mysql::Transaction& transaction, const WalletToken& wallet, uint64_t credits,
    std::optional<std::string> maybe_entity_ref, std::optional<WalletLedgerEntryType> maybe_entry_type) {
  auto before = TRY(internal_select_wallet_balance_for_update(transaction, wallet));
  // The sum stops at UINT64_MAX instead of wrapping. An amount above INT64_MAX is still added,
  // although its `credits_delta` is 0.
  return TRY(change_wallet_balance(transaction, before,
                                   {
                                       .entry_type = maybe_entry_type.value_or(WalletLedgerEntryType::CreditBanked),
                                       .maybe_entity_ref = std::move(maybe_entity_ref),
                                       .credits_delta = ledger_delta(credits),
                                       .banked_credits_after = saturating_add(before.banked_credits, credits),
                                       .monthly_credits_after = before.monthly_credits,
                                   }));
}

Result<WalletUpdateSummary> refill_monthly_credits_balance_on_wallet(mysql::Transaction& transaction,
                                                                     const WalletToken& wallet,
                                                                     uint64_t monthly_credits,
                                                                     std::optional<std::string> maybe_entity_ref,
                                                                     bool keeps_larger_balance) {
  auto before = TRY(internal_select_wallet_balance_for_update(transaction, wallet));
  uint64_t least = keeps_larger_balance ? before.monthly_credits : 0;
  // `credits_delta` is the size of the refill, not the change. With 750 left, a refill of 300 that
  // keeps the larger balance writes 300 but leaves 750. A refund compares the two to tell that no
  // new month has begun.
  return TRY(change_wallet_balance(transaction, before,
                                   {
                                       .entry_type = WalletLedgerEntryType::CreditMonthly,
                                       .maybe_entity_ref = std::move(maybe_entity_ref),
                                       .credits_delta = ledger_delta(monthly_credits),
                                       .banked_credits_after = before.banked_credits,
                                       .monthly_credits_after = std::max(monthly_credits, least),
                                   }));
}

}  // namespace mysql_queries
