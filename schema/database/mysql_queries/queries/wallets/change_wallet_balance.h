#pragma once
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

struct WalletBalanceChange {
  WalletLedgerEntryType entry_type;
  std::optional<std::string> maybe_entity_ref;
  int64_t credits_delta;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_after;
};

// Sets the new balances of a locked wallet and writes the ledger entry for them. All changes of balances go through
// this function.
Result<WalletUpdateSummary, DatabaseError> change_wallet_balance(mysql::Transaction& transaction,
                                                                 const RawWalletForUpdate& wallet,
                                                                 WalletBalanceChange change);

// The ledger stores signed numbers. An amount that doesn't fit is written as 0.
constexpr int64_t ledger_delta(uint64_t credits) { return credits <= INT64_MAX ? static_cast<int64_t>(credits) : 0; }
constexpr uint64_t saturating_add(uint64_t a, uint64_t b) { return a + b < a ? UINT64_MAX : a + b; }

}  // namespace mysql_queries
