#include "schema/database/mysql_queries/queries/users/user_subscriptions/billing_period.h"

namespace mysql_queries {

Result<bool, DatabaseError> is_in_later_billing_period(Transactor db, const UpsertUserSubscription& row) {
  return db.fetch_one<bool>(R"(
      SELECT EXISTS (
        SELECT 1 FROM user_subscriptions
        WHERE maybe_stripe_subscription_id = ? AND current_billing_period_start_at > ?
      ))",
                            row.stripe_subscription_id, row.current_billing_period_start_at);
}

}  // namespace mysql_queries
