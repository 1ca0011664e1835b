#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<std::optional<OwnerSubscription>, DatabaseError> find_subscription_for_owner_user(
    Transactor db, const UserToken& owner, PaymentsNamespace payments_namespace) {
  return db.fetch_optional<OwnerSubscription>(R"(
      SELECT
        token,
        user_token,
        subscription_namespace,
        subscription_product_slug,
        maybe_stripe_customer_id AS stripe_customer_id,
        maybe_stripe_product_id AS stripe_product_id,
        maybe_stripe_subscription_id AS stripe_subscription_id,
        maybe_stripe_subscription_status AS stripe_subscription_status,
        COALESCE(maybe_stripe_invoice_is_paid, FALSE) AS stripe_invoice_is_paid,
        subscription_start_at,
        subscription_expires_at,
        current_billing_period_end_at,
        maybe_cancel_at,
        maybe_canceled_at
      FROM user_subscriptions
      WHERE user_token = ?
        AND subscription_namespace = ?
        AND maybe_stripe_customer_id IS NOT NULL
        AND maybe_stripe_subscription_id IS NOT NULL
        AND maybe_stripe_subscription_status IS NOT NULL
        AND maybe_stripe_subscription_status NOT IN ('canceled', 'incomplete_expired')
        AND subscription_expires_at > CURRENT_TIMESTAMP
      ORDER BY id ASC
      LIMIT 1)",
                                              owner, payments_namespace);
}

}  // namespace mysql_queries
