#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<std::optional<UserSubscriptionStatusRow>, DatabaseError> get_active_subscription_status_for_user(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace) {
  return db.fetch_optional<UserSubscriptionStatusRow>(R"(
      SELECT maybe_stripe_subscription_status, maybe_stripe_recurring_interval, subscription_expires_at
      FROM user_subscriptions
      WHERE user_token = ? AND subscription_namespace = ?
      ORDER BY subscription_expires_at DESC
      LIMIT 1)",
                                                      user, payments_namespace);
}

}  // namespace mysql_queries
