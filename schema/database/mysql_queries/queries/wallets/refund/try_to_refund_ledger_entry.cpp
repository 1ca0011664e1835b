/*
 * Takes back one charge inside the caller's transaction. `try_to_refund_ledger_entry` locks the
 * entry, checks that it is a charge not yet refunded, and locks the wallet. It then splits the
 * charge into banked and monthly credits, writes the new balances with a refund entry, and marks
 * the charge as refunded. All of this must commit together: the mark without the credits would
 * lose them, and the credits without the mark could be given twice.
 */
#include "lib/log/log.h"
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/queries/wallets/change_wallet_balance.h"

namespace mysql_queries {

std::string WalletRefundError::display() const {
  return match(
      reason, [](const LedgerEntryNotFound&) -> std::string { return "Ledger entry not found"; },
      [](const WalletNotFound&) -> std::string { return "Wallet not found"; },
      [](const NotADeductEntry& e) { return fmt::format("Cannot refund a non-deduct ledger entry: {}", e.entry_type); },
      [](const SelectExactlyOneError& e) { return "Database select error: " + e.display(); },
      [](const DatabaseError& e) { return "Database error: " + e.display(); });
}

// `::debug` is the free function. An unqualified `debug` would find this member instead.
std::string WalletRefundError::debug() const {
  return match(
      reason, [](const LedgerEntryNotFound&) -> std::string { return "LedgerEntryNotFound"; },
      [](const WalletNotFound&) -> std::string { return "WalletNotFound"; },
      [](const NotADeductEntry& e) { return fmt::format("NotADeductEntry({})", e.entry_type); },
      [](const SelectExactlyOneError& e) { return "SelectError(" + e.debug() + ")"; },
      [](const DatabaseError& e) { return "DriverError(" + ::debug(e) + ")"; });
}

// Refund entries aren't charges, so a refund can't itself be refunded.
static bool is_charge(WalletLedgerEntryType type) {
  return type == WalletLedgerEntryType::DeductMixed || type == WalletLedgerEntryType::DeductBanked ||
         type == WalletLedgerEntryType::DeductMonthly;
}

// Returns true if the monthly credits were replaced since the charge. A refill that kept the larger balance of another
// plan doesn't count.
static Result<bool, DatabaseError> has_new_month_begun_since(mysql::Transaction& transaction,
                                                             const WalletLedgerEntryToken& charge) {
  // A refill that replaced the balance ends with exactly its own size, such as 900 of 900, and
  // counts. One that kept 750 against a refill of 300 has 750 > 300 and doesn't. The comparison of
  // IDs limits the search to refills written after the charge.
  auto refill = TRY(Transactor(transaction)
                        .fetch_optional<uint64_t>(R"(
      SELECT later.id
      FROM wallet_ledger_entries AS charge
      JOIN wallet_ledger_entries AS later ON later.wallet_token = charge.wallet_token AND later.id > charge.id
      WHERE charge.token = ?
        AND later.entry_type = 'credit_monthly'
        AND later.monthly_credits_after <= later.credits_delta
      LIMIT 1)",
                                                  charge));
  return refill.has_value();
}

namespace {

struct Credits {
  uint64_t banked, monthly;
};

}  // namespace

// Splits the charge by the balances it recorded. A charge of 50 that took the monthly credits from
// 20 to 0 used 20 monthly and 30 banked credits. After a new month, only the 30 are given back.
static Result<Credits, DatabaseError> credits_to_give_back(mysql::Transaction& transaction,
                                                           const WalletLedgerEntryToken& charge,
                                                           const RawLedgerEntryForUpdate& charged) {
  // Charges have a negative delta, so -50 becomes 50.
  auto amount = static_cast<uint64_t>(std::abs(charged.credits_delta));
  auto monthly = charged.monthly_credits_before - charged.monthly_credits_after;
  // A charge of banked credits alone needs no query.
  bool have_lapsed = monthly > 0 && TRY(has_new_month_begun_since(transaction, charge));
  return Credits{amount - monthly, have_lapsed ? 0 : monthly};
}

Result<std::optional<WalletRefundSummary>, WalletRefundError> try_to_refund_ledger_entry(
    mysql::Transaction& transaction, const WalletLedgerEntryToken& charge) {
  // A second refund of the same charge waits here until the first one's transaction ends, and then
  // sees whether the charge was marked.
  auto charged = select_ledger_entry_for_update(transaction, charge);
  if (!charged && charged.error().is_not_found()) return fail(WalletRefundError::LedgerEntryNotFound{});
  if (!charged) return fail(charged.error());
  auto entry_type = find_str<WalletLedgerEntryType>(charged->entry_type);
  if (!entry_type)
    return fail(
        DatabaseError{.kind = DatabaseError::Kind::ColumnDecode,
                      .message = "unknown wallet_ledger_entry entry_type: " + quoted_text(charged->entry_type)});
  if (charged->is_refunded) return std::nullopt;
  if (!is_charge(*entry_type)) return fail(WalletRefundError::NotADeductEntry{*entry_type});
  auto wallet = internal_select_wallet_balance_for_update(transaction, charged->wallet_token);
  if (!wallet) return fail(WalletRefundError::WalletNotFound{});

  // The wallet must be locked by now. A refill needs the same lock, so none can slip in between
  // the check for a new month and the new balances.
  auto [banked, monthly] = TRY(credits_to_give_back(transaction, charge, *charged));
  auto amount = banked + monthly;
  // If monthly credits have lapsed, the amount may be 0. The entry is still written, so that the
  // charge can be marked and linked.
  auto refund = TRY(change_wallet_balance(transaction, *wallet,
                                          {
                                              .entry_type = WalletLedgerEntryType::RefundBanked,
                                              .maybe_entity_ref = charge.text,
                                              .credits_delta = static_cast<int64_t>(amount),
                                              .banked_credits_after = saturating_add(wallet->banked_credits, banked),
                                              .monthly_credits_after = saturating_add(wallet->monthly_credits, monthly),
                                          }));
  TRY(Transactor(transaction)
          .execute(R"(
      UPDATE wallet_ledger_entries
      SET is_refunded = TRUE, maybe_linked_refund_ledger_token = ?
      WHERE token = ?
      LIMIT 1)",
                   refund.ledger_entry_token, charge));
  log_info("Refunded ledger entry {} → new refund entry {}; wallet {} banked credits: {} → {}", charge,
           refund.ledger_entry_token, refund.wallet_token, refund.banked_credits_before, refund.banked_credits_after);
  return WalletRefundSummary{
      .wallet_token = refund.wallet_token,
      .refunded_ledger_entry_token = charge,
      .refund_ledger_entry_token = refund.ledger_entry_token,
      .credits_refunded = amount,
      .banked_credits_before = refund.banked_credits_before,
      .banked_credits_after = refund.banked_credits_after,
  };
}

}  // namespace mysql_queries
