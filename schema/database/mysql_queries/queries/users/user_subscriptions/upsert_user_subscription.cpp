#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

// The payment of one period doesn't count for the next. If it isn't known whether the old one was paid, LEAST() keeps
// the NULL. MySQL evaluates assignments from left to right, so this must come before the period's new end is set.
Result<void, DatabaseError> upsert_user_subscription(Transactor db, const UpsertUserSubscription& subscription) {
  TRY(db.execute(R"(
      INSERT INTO user_subscriptions
      SET
        token = ?,
        user_token = ?,
        subscription_namespace = ?,
        subscription_product_slug = ?,
        maybe_stripe_subscription_id = ?,
        maybe_stripe_customer_id = ?,
        maybe_stripe_product_id = ?,
        maybe_stripe_price_id = ?,
        maybe_stripe_recurring_interval = ?,
        maybe_stripe_subscription_status = ?,
        maybe_stripe_invoice_is_paid = ?,
        maybe_stripe_is_production = ?,
        maybe_stripe_billing_cycle_anchor = ?,
        subscription_start_at = ?,
        current_billing_period_start_at = ?,
        current_billing_period_end_at = ?,
        subscription_expires_at = ?,
        maybe_cancel_at = ?,
        maybe_canceled_at = ?,
        maybe_stripe_event_created_at = ?,
        version = 1
      ON DUPLICATE KEY UPDATE
        subscription_namespace = VALUES(subscription_namespace),
        subscription_product_slug = VALUES(subscription_product_slug),
        maybe_stripe_product_id = VALUES(maybe_stripe_product_id),
        maybe_stripe_price_id = VALUES(maybe_stripe_price_id),
        maybe_stripe_recurring_interval = VALUES(maybe_stripe_recurring_interval),
        maybe_stripe_subscription_status = VALUES(maybe_stripe_subscription_status),
        maybe_stripe_invoice_is_paid = COALESCE(
          VALUES(maybe_stripe_invoice_is_paid),
          LEAST(maybe_stripe_invoice_is_paid,
                VALUES(current_billing_period_start_at) < current_billing_period_end_at)),
        maybe_stripe_billing_cycle_anchor = VALUES(maybe_stripe_billing_cycle_anchor),
        current_billing_period_start_at = VALUES(current_billing_period_start_at),
        current_billing_period_end_at = VALUES(current_billing_period_end_at),
        subscription_expires_at = VALUES(subscription_expires_at),
        maybe_cancel_at = VALUES(maybe_cancel_at),
        maybe_canceled_at = VALUES(maybe_canceled_at),
        maybe_stripe_event_created_at = VALUES(maybe_stripe_event_created_at),
        version = version + 1)",
                 UserSubscriptionToken::generate(), subscription.user_token, subscription.subscription_namespace,
                 subscription.subscription_product_slug, subscription.stripe_subscription_id,
                 subscription.maybe_stripe_customer_id, subscription.maybe_stripe_product_id,
                 subscription.maybe_stripe_price_id, subscription.maybe_stripe_recurring_interval,
                 subscription.maybe_stripe_subscription_status, subscription.maybe_stripe_invoice_is_paid,
                 subscription.maybe_stripe_is_production, subscription.maybe_stripe_billing_cycle_anchor,
                 subscription.subscription_start_at, subscription.current_billing_period_start_at,
                 subscription.current_billing_period_end_at, subscription.subscription_expires_at,
                 subscription.maybe_cancel_at, subscription.maybe_canceled_at,
                 subscription.maybe_stripe_event_created_at));
  return {};
}

Result<void, DatabaseError> mark_subscription_invoice_as_paid(Transactor db, std::string_view stripe_subscription_id) {
  TRY(db.execute(R"(
      UPDATE user_subscriptions
      SET maybe_stripe_invoice_is_paid = TRUE, version = version + 1
      WHERE maybe_stripe_subscription_id = ?)",
                 stripe_subscription_id));
  return {};
}

}  // namespace mysql_queries
