/*
 * Finds a user's primary wallet or creates it. The first lookup runs before the user is locked.
 * Only if it finds nothing is the user locked and the lookup repeated, and a wallet is inserted if
 * there is still none. The wallet and its `Create` entry belong to the caller's transaction, so
 * they appear together or not at all.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

// Doesn't look for an existing wallet; `find_or_create_primary_wallet` does that under the user
// lock.
Result<WalletToken, DatabaseError> create_new_wallet_for_owner_user(mysql::Transaction& transaction,
                                                                    const UserToken& owner,
                                                                    PaymentsNamespace payments_namespace) {
  auto wallet = WalletToken::generate();
  auto inserted = Transactor(transaction)
                      .execute(R"(
      INSERT INTO wallets
      SET token = ?, wallet_namespace = ?, owner_user_token = ?, banked_credits = 0, monthly_credits = 0)",
                               wallet, payments_namespace, owner);
  if (!inserted) {
    log_error("Error while inserting wallet: {}", inserted.error().display());
    return fail(inserted.error());
  }
  // The omitted amounts and balances are value-initialized, so the ledger starts with zeros and no
  // reference.
  TRY(InsertWalletLedgerEntry{.wallet_token = wallet, .entry_type = WalletLedgerEntryType::Create}
          .upsert_with_transaction(transaction));
  return wallet;
}

Result<WalletToken, DatabaseError> find_or_create_primary_wallet(mysql::Transaction& transaction,
                                                                 const UserToken& owner,
                                                                 PaymentsNamespace payments_namespace) {
  if (auto wallet = TRY(find_primary_wallet_token_for_owner(transaction, owner, payments_namespace))) return *wallet;
  // If the wallet is used for the first time by two transactions at once, the second one waits here. It then finds the
  // wallet that the first one created.
  TRY(lock_user(transaction, owner));
  if (auto wallet = TRY(find_primary_wallet_token_for_owner(transaction, owner, payments_namespace))) return *wallet;
  log_info("No wallet found for user: {} ; creating a new one...", owner);
  return create_new_wallet_for_owner_user(transaction, owner, payments_namespace);
}

}  // namespace mysql_queries
