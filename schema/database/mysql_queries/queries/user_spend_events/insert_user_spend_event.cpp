/*
 * Writes one payment event under a newly generated token and leaves an existing row untouched if a
 * unique key already holds the payment.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

namespace mysql_queries {

Result<mysql::Outcome, DatabaseError> insert_user_spend_event(Transactor db, const InsertUserSpendEvent& event) {
  // Assigning token to itself changes nothing, so the first report's values stay and the new token
  // is dropped. Unlike INSERT IGNORE, this form still reports other errors. The placeholders are
  // positional: the arguments must stay in the order of the columns, including token first.
  return db.execute(R"(
      INSERT INTO user_spend_events
      SET
        token = ?,
        payments_namespace = ?,
        maybe_user_token = ?,
        event_type = ?,
        amount_usd_cents = ?,
        maybe_credits_granted = ?,
        maybe_user_subscription_token = ?,
        maybe_wallet_ledger_entry_token = ?,
        payment_source = ?,
        source_object_id = ?,
        maybe_stripe_customer_id = ?,
        maybe_stripe_invoice_id = ?,
        maybe_stripe_payment_intent_id = ?,
        maybe_stripe_charge_id = ?,
        maybe_stripe_event_id = ?,
        is_production = ?,
        payment_occurred_at = ?
      ON DUPLICATE KEY UPDATE token = token)",
                    UserSpendEventToken::generate(), event.payments_namespace, event.maybe_user_token, event.event_type,
                    event.amount_usd_cents, event.maybe_credits_granted, event.maybe_user_subscription_token,
                    event.maybe_wallet_ledger_entry_token, event.payment_source, event.source_object_id,
                    event.maybe_stripe_customer_id, event.maybe_stripe_invoice_id, event.maybe_stripe_payment_intent_id,
                    event.maybe_stripe_charge_id, event.maybe_stripe_event_id, event.is_production,
                    event.payment_occurred_at);
}

}  // namespace mysql_queries
