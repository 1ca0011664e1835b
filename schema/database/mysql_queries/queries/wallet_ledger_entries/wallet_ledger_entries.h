#pragma once
// The ledger of the wallets. It has one entry per change of a wallet's credits, with the balances before and after.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct InsertWalletLedgerEntry {
  WalletToken wallet_token;
  WalletLedgerEntryType entry_type;
  std::optional<std::string> maybe_entity_ref;  // what caused it: a job, a Stripe payment, the refunded entry
  int64_t credits_delta;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_before;
  uint64_t monthly_credits_after;

  // Inserts the entry and returns its token. Call this in the transaction that changes the balance.
  Result<WalletLedgerEntryToken, DatabaseError> upsert_with_transaction(mysql::Transaction& transaction) const;
};

struct RawLedgerEntryForUpdate {
  WalletToken wallet_token;
  std::string entry_type;
  bool is_refunded;
  int64_t credits_delta;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_before;
  uint64_t monthly_credits_after;
};
// The row stays locked until the transaction ends.
Result<RawLedgerEntryForUpdate, DatabaseError> select_ledger_entry_for_update(mysql::Transaction& transaction,
                                                                              const WalletLedgerEntryToken& entry);

// Returns true if the job that the charge pays for has a row. Waits for a transaction that is writing that row.
Result<bool, DatabaseError> ledger_entry_names_a_job(mysql::Transaction& transaction,
                                                     const WalletLedgerEntryToken& entry);

// Returns true if the wallet's ledger has an entry for `entity_ref`. Lock the wallet first. Otherwise, another
// transaction may add such an entry at any time.
Result<bool, DatabaseError> wallet_ledger_names(Transactor db, const WalletToken& wallet, std::string_view entity_ref);

struct WalletLedgerEntryForModeration {
  WalletLedgerEntryToken token;
  WalletLedgerEntryType entry_type;
  std::optional<std::string> maybe_entity_ref;
  int64_t credits_delta;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_before;
  uint64_t monthly_credits_after;
  bool is_refunded;
  std::optional<WalletLedgerEntryToken> maybe_linked_refund_ledger_token;
  DateTime created_at;
};
Result<std::optional<WalletLedgerEntryForModeration>> get_wallet_ledger_entry_for_moderation(
    Transactor db, const WalletLedgerEntryToken& entry);

struct WalletLedgerEntryForModerationResult {
  WalletLedgerEntryToken token;
  WalletToken wallet_token;
  WalletLedgerEntryType entry_type;
  std::optional<std::string> maybe_entity_ref;
  int64_t credits_delta;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_before;
  uint64_t monthly_credits_after;
  DateTime created_at;
  bool is_refunded;
  std::optional<WalletLedgerEntryToken> maybe_linked_refund_ledger_token;  // the entry of the refund
};
// Lists the newest entries first.
Result<std::vector<WalletLedgerEntryForModerationResult>> list_wallet_ledger_entries_by_wallet(
    Transactor db, const WalletToken& wallet);

}  // namespace mysql_queries
