#pragma once
// Credits of a user in one product line. An owner may have several wallets in a namespace; the oldest is the primary
// one, and only that is charged. A balance may change only after its row was read FOR UPDATE in the same transaction,
// and every change writes a ledger entry. A refund locks the ledger entry first and the wallet second.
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

// An empty wallet with its opening ledger entry.
Result<WalletToken, DatabaseError> create_new_wallet_for_owner_user(mysql::Transaction& transaction,
                                                                    const UserToken& owner,
                                                                    PaymentsNamespace payments_namespace);
// The way to a wallet that credits are to go into: two first uses at the same moment end in one wallet.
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
  // The last three: the wallet could not be locked, the primary wallet not looked up, any other statement failed.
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
// Takes monthly credits first, then banked ones.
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
// Gives a charge back, once; none when it was refunded before. Credits go back to where they came from, since banked
// ones last for ever, and those of a month that is over are lost.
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
// What is left of the last month's credits is lost, unless a larger balance is to be kept.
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
// Of both namespaces, newest first.
Result<std::vector<UserWalletForModerationResult>> list_user_wallets_for_moderation(Transactor db,
                                                                                    const UserToken& owner);

}  // namespace mysql_queries
