#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<bool, DatabaseError> has_other_paid_subscription(Transactor db, const UserToken& owner,
                                                        PaymentsNamespace payments_namespace,
                                                        std::string_view stripe_subscription_id) {
  auto other = TRY(db.fetch_optional<uint64_t>(R"(
      SELECT id
      FROM user_subscriptions
      WHERE user_token = ?
        AND subscription_namespace = ?
        AND maybe_stripe_subscription_id <> ?
        AND maybe_stripe_subscription_status IN ('active', 'past_due')
        AND subscription_expires_at > CURRENT_TIMESTAMP
      LIMIT 1)",
                                               owner, payments_namespace, stripe_subscription_id));
  return other.has_value();
}

}  // namespace mysql_queries
