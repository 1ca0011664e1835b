/*
 * Charges a wallet. A cost of 0 is rejected first, then the wallet is locked, and its balances are
 * compared with the cost before anything is written. The cost is split between monthly and banked
 * credits, and `change_wallet_balance` stores both new balances and a single ledger entry whose
 * type tells which of them were used.
 */
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/wallets/change_wallet_balance.h"

namespace mysql_queries {

std::string WalletSpendError::debug() const {
  return match(
      reason, [](const InvalidAmountToSpend&) -> std::string { return "InvalidAmountToSpend"; },
      [](const InsufficientBalance& e) {
        // Doubled braces make fmt print single ones.
        return fmt::format("InsufficientBalance {{ requested_to_spend_amount: {}, available_amount: {} }}",
                           e.requested_to_spend_amount, e.available_amount);
      },
      [](const SelectExactlyOneError& e) { return "SelectError(" + e.debug() + ")"; },
      [](const SelectOptionalRecordError& e) { return "SelectOptionalError(" + e.debug() + ")"; },
      [](const DatabaseError& e) { return "QueryError(" + ::debug(e) + ")"; });
}

Result<WalletSpend, WalletSpendError> try_to_spend_wallet_balance(mysql::Transaction& transaction,
                                                                  const WalletToken& wallet, uint64_t cost,
                                                                  std::optional<std::string> maybe_entity_ref) {
  if (cost == 0) return fail(WalletSpendError::InvalidAmountToSpend{});
  auto before = TRY(internal_select_wallet_balance_for_update(transaction, wallet));
  // The cap keeps a huge sum from wrapping to a small number, which would reject a charge that the
  // wallet can pay.
  uint64_t available = saturating_add(before.banked_credits, before.monthly_credits);
  if (available < cost) return fail(WalletSpendError::InsufficientBalance{cost, available});

  uint64_t from_monthly = std::min(before.monthly_credits, cost);
  // Can't exceed the banked credits, because both balances together cover the cost. A cost of 50
  // with 20 monthly credits takes those 20 and 30 banked ones.
  uint64_t from_banked = cost - from_monthly;
  // `cost` isn't 0, so at least one of the two parts isn't either. Negating the unsigned cost
  // wraps, and the cast turns it into the negative number: 50 becomes -50.
  auto after = TRY(change_wallet_balance(transaction, before,
                                         {
                                             .entry_type = from_banked == 0    ? WalletLedgerEntryType::DeductMonthly
                                                           : from_monthly == 0 ? WalletLedgerEntryType::DeductBanked
                                                                               : WalletLedgerEntryType::DeductMixed,
                                             .maybe_entity_ref = std::move(maybe_entity_ref),
                                             .credits_delta = static_cast<int64_t>(-cost),
                                             .banked_credits_after = before.banked_credits - from_banked,
                                             .monthly_credits_after = before.monthly_credits - from_monthly,
                                         }));
  return WalletSpend{after.wallet_token, after.ledger_entry_token};
}

}  // namespace mysql_queries
