/*
 * Pages through payment events, real and test alike, with the user's profile columns where a user
 * is found.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

namespace mysql_queries {

Result<std::vector<UserSpendEventListItem>, DatabaseError> list_user_spend_events_for_moderation(
    Transactor db, std::optional<std::string_view> maybe_namespace, int64_t limit, int64_t offset) {
  // The LEFT JOIN keeps events that have no user or whose user has no row; their profile columns
  // are null. maybe_namespace is bound twice because placeholders are positional, and a null
  // switches the filter off. The id breaks ties between payments of the same moment, later inserts
  // first.
  return db.fetch_all<UserSpendEventListItem>(R"(
      SELECT
        e.token,
        e.payments_namespace,
        e.maybe_user_token,
        u.username AS maybe_username,
        u.display_name AS maybe_display_name,
        u.email_gravatar_hash AS maybe_email_gravatar_hash,
        e.event_type,
        e.amount_usd_cents,
        e.maybe_credits_granted,
        e.payment_source,
        e.source_object_id AS maybe_source_object_id,
        e.maybe_stripe_invoice_id,
        e.maybe_stripe_payment_intent_id,
        e.maybe_stripe_charge_id,
        e.maybe_stripe_customer_id,
        e.is_production,
        e.payment_occurred_at,
        e.created_at
      FROM user_spend_events e
      LEFT JOIN users u ON u.token = e.maybe_user_token
      WHERE (? IS NULL OR e.payments_namespace = ?)
      ORDER BY e.payment_occurred_at DESC, e.id DESC
      LIMIT ? OFFSET ?)",
                                              maybe_namespace, maybe_namespace, limit, offset);
}

}  // namespace mysql_queries
