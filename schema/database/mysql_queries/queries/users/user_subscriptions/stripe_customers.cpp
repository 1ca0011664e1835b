#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<std::vector<UserByStripeCustomerIdResult>, DatabaseError> lookup_users_by_stripe_customer_id(
    Transactor db, std::string_view stripe_customer_id) {
  auto found = db.fetch_all<UserByStripeCustomerIdResult>(R"(
      SELECT
        user_subscriptions.subscription_namespace,
        user_subscriptions.maybe_stripe_subscription_id,
        users.token AS user_token,
        users.email_address,
        users.username,
        users.display_name
      FROM user_subscriptions
      INNER JOIN users ON users.token = user_subscriptions.user_token
      WHERE user_subscriptions.maybe_stripe_customer_id = ?
        AND user_subscriptions.deleted_at IS NULL
        AND users.user_deleted_at IS NULL
        AND users.mod_deleted_at IS NULL
      ORDER BY user_subscriptions.created_at DESC)",
                                                          stripe_customer_id);
  return log_failure(LogLevel::Warn, "lookup_users_by_stripe_customer_id query error", std::move(found));
}

Result<std::vector<UserSubscriptionStripeCustomerId>, DatabaseError> list_stripe_customer_ids_for_user_subscriptions(
    Transactor db, const UserToken& user) {
  return db.fetch_all<UserSubscriptionStripeCustomerId>(R"(
      SELECT DISTINCT
        subscription_namespace,
        maybe_stripe_customer_id AS stripe_customer_id
      FROM user_subscriptions
      WHERE user_token = ?
        AND maybe_stripe_customer_id IS NOT NULL
        AND deleted_at IS NULL
      ORDER BY subscription_namespace ASC, maybe_stripe_customer_id ASC)",
                                                        user);
}

}  // namespace mysql_queries
