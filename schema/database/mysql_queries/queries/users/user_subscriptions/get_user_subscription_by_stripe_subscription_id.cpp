#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<std::optional<UserSubscription>, DatabaseError> get_user_subscription_by_stripe_subscription_id(
    Transactor db, std::string_view stripe_subscription_id) {
  return db.fetch_optional<UserSubscription>(R"(
      SELECT
        token,
        user_token,
        subscription_namespace,
        subscription_product_slug,
        maybe_stripe_subscription_id,
        maybe_stripe_customer_id,
        maybe_stripe_product_id,
        maybe_stripe_subscription_status,
        maybe_stripe_is_production,
        created_at,
        updated_at,
        subscription_start_at,
        current_billing_period_start_at,
        subscription_expires_at,
        maybe_stripe_event_created_at
      FROM user_subscriptions
      WHERE maybe_stripe_subscription_id = ?)",
                                             stripe_subscription_id);
}

}  // namespace mysql_queries
