#pragma once
// A wallet holds a user's credits for one product line. A user may have several wallets in a namespace. The oldest is
// the primary one, and only that one is charged. Before you change a balance, read its row FOR UPDATE in the same
// transaction. Every change writes a ledger entry. A refund locks the ledger entry first and the wallet second.
#include <variant>

#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct PrimaryWalletRecord {
  WalletToken token;
  PaymentsNamespace namespace_;
  uint64_t banked_credits;
  uint64_t monthly_credits;
};
Result<std::optional<PrimaryWalletRecord>, SelectOptionalRecordError> find_primary_wallet_for_owner(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace);
Result<std::optional<WalletToken>, DatabaseError> find_primary_wallet_token_for_owner(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace);

// Creates an empty wallet and its first ledger entry.
Result<WalletToken, DatabaseError> create_new_wallet_for_owner_user(mysql::Transaction& transaction,
                                                                    const UserToken& owner,
                                                                    PaymentsNamespace payments_namespace);
// Returns the user's primary wallet, and creates it if necessary. Use this to add credits. Even simultaneous first uses
// create only one wallet.
Result<WalletToken, DatabaseError> find_or_create_primary_wallet(mysql::Transaction& transaction,
                                                                 const UserToken& owner,
                                                                 PaymentsNamespace payments_namespace);

struct RawWalletForUpdate {
  WalletToken token;
  PaymentsNamespace namespace_;
  UserToken owner_user_token;
  uint64_t banked_credits;
  uint64_t monthly_credits;
};
// The row stays locked until the transaction ends.
Result<RawWalletForUpdate, SelectExactlyOneError> internal_select_wallet_balance_for_update(
    mysql::Transaction& transaction, const WalletToken& wallet);

struct WalletSpendError {
  struct InvalidAmountToSpend {};  // a cost of 0
  struct InsufficientBalance {
    uint64_t requested_to_spend_amount;
    uint64_t available_amount;
  };
  // The last three mean: the wallet could not be locked, the primary wallet could not be looked up, or another
  // statement failed.
  using Reason = std::variant<InvalidAmountToSpend, InsufficientBalance, SelectExactlyOneError,
                              SelectOptionalRecordError, DatabaseError>;
  Reason reason;

  template <std::convertible_to<Reason> R>
  WalletSpendError(R reason) : reason(std::move(reason)) {}
  std::string display() const { return debug(); }
  std::string debug() const;
};
struct WalletSpend {
  WalletToken wallet_token;
  WalletLedgerEntryToken ledger_entry_token;
};
// Spends monthly credits first, then banked ones.
Result<WalletSpend, WalletSpendError> try_to_spend_wallet_balance(mysql::Transaction& transaction,
                                                                  const WalletToken& wallet, uint64_t cost,
                                                                  std::optional<std::string> maybe_entity_ref);

struct WalletRefundError {
  struct LedgerEntryNotFound {};
  struct WalletNotFound {};  // or it could not be locked
  struct NotADeductEntry {
    WalletLedgerEntryType entry_type;
  };
  using Reason =
      std::variant<LedgerEntryNotFound, WalletNotFound, NotADeductEntry, SelectExactlyOneError, DatabaseError>;
  Reason reason;

  template <std::convertible_to<Reason> R>
  WalletRefundError(R reason) : reason(std::move(reason)) {}
  std::string display() const;
  std::string debug() const;
};
struct WalletRefundSummary {
  WalletToken wallet_token;
  WalletLedgerEntryToken refunded_ledger_entry_token;
  WalletLedgerEntryToken refund_ledger_entry_token;
  uint64_t credits_refunded;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
};
// Refunds a charge. Returns nullopt if it was refunded before. Banked and monthly credits return to their own balances,
// because banked credits never expire. Monthly credits are lost if their month is over.
Result<std::optional<WalletRefundSummary>, WalletRefundError> try_to_refund_ledger_entry(
    mysql::Transaction& transaction, const WalletLedgerEntryToken& charge);

struct WalletUpdateSummary {
  WalletToken wallet_token;
  uint64_t banked_credits_before;
  uint64_t banked_credits_after;
  uint64_t monthly_credits_before;
  uint64_t monthly_credits_after;
  WalletLedgerEntryToken ledger_entry_token;
};
Result<WalletUpdateSummary> add_durable_banked_balance_to_wallet(
    mysql::Transaction& transaction, const WalletToken& wallet, uint64_t credits,
    std::optional<std::string> maybe_entity_ref, std::optional<WalletLedgerEntryType> maybe_entry_type = {});
// Replaces the monthly credits. Unused credits of the last month are lost, unless `keeps_larger_balance` is set and
// they are more than the new ones.
Result<WalletUpdateSummary> refill_monthly_credits_balance_on_wallet(mysql::Transaction& transaction,
                                                                     const WalletToken& wallet,
                                                                     uint64_t monthly_credits,
                                                                     std::optional<std::string> maybe_entity_ref,
                                                                     bool keeps_larger_balance = false);

struct WalletForModeration {
  WalletToken token;
  PaymentsNamespace wallet_namespace;
  UserToken owner_user_token;
  uint64_t banked_credits;
  uint64_t monthly_credits;
  uint32_t version;
  DateTime created_at;
  DateTime updated_at;
};
Result<std::optional<WalletForModeration>> get_wallet_for_moderation(Transactor db, const WalletToken& wallet);

struct UserWalletForModerationResult {
  WalletToken token;
  PaymentsNamespace wallet_namespace;
  uint64_t banked_credits;
  uint64_t monthly_credits;
  uint32_t version;
  DateTime created_at;
  DateTime updated_at;
};
// Lists the wallets of both namespaces, newest first.
Result<std::vector<UserWalletForModerationResult>> list_user_wallets_for_moderation(Transactor db,
                                                                                    const UserToken& owner);

}  // namespace mysql_queries
