/*
 * Looks up the user behind a Stripe payment in three ways: by the wallet ledger entry that names
 * the payment, by the stored Stripe customer link, and by email address.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/backfill.h"

#include "lib/input_checks/input_checks.h"

namespace mysql_queries {

Result<std::vector<LedgerPaymentRef>, DatabaseError> backfill_list_zentile_ledger_payments(Transactor db,
                                                                                           DateTime since) {
  // The backslash makes LIKE take the underscore literally. Without it, 'pi_%' would also match
  // "pix1". Entries with a null maybe_entity_ref match neither pattern and are left out.
  return db.fetch_all<LedgerPaymentRef>(R"(
      SELECT
        e.maybe_entity_ref AS stripe_object_id,
        e.entry_type,
        e.token AS ledger_token,
        w.owner_user_token,
        e.credits_delta
      FROM wallet_ledger_entries AS e
      JOIN wallets AS w ON w.token = e.wallet_token
      WHERE w.wallet_namespace = 'zentile'
        AND e.entry_type IN ('credit_banked', 'credit_monthly')
        AND e.created_at >= ?
        AND (e.maybe_entity_ref LIKE 'pi\_%' OR e.maybe_entity_ref LIKE 'in\_%'))",
                                        since);
}

Result<std::vector<ZentileCustomerLink>, DatabaseError> backfill_list_zentile_customer_links(Transactor db) {
  return db.fetch_all<ZentileCustomerLink>(
      "SELECT stripe_customer_id, user_token FROM user_stripe_customer_links WHERE payments_namespace = 'zentile'");
}

// Compares against the cleaned form of the address. No match gives an empty optional, not an
// error.
Result<std::optional<UserToken>, DatabaseError> backfill_get_user_token_by_email(Transactor db,
                                                                                 std::string_view email_address) {
  return db.fetch_optional<UserToken>("SELECT token FROM users WHERE email_address = ? LIMIT 1",
                                      clean_email_address(email_address));
}

}  // namespace mysql_queries
