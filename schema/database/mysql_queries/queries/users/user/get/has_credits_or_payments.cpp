#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<bool, DatabaseError> has_credits_or_payments(Transactor db, const UserToken& user) {
  // A subscription whose first payment failed was never paid. The last condition names all values of the first two
  // columns of the key.
  return db.fetch_one<bool>(R"(
      SELECT
        EXISTS (
          SELECT 1
          FROM wallets
          WHERE owner_user_token = ? AND (banked_credits > 0 OR monthly_credits > 0)
        ) OR EXISTS (
          SELECT 1
          FROM user_subscriptions
          WHERE user_token = ?
            AND COALESCE(maybe_stripe_subscription_status, '') NOT IN ('incomplete', 'incomplete_expired')
        ) OR EXISTS (
          SELECT 1
          FROM user_spend_events
          WHERE payments_namespace IN ('zentile', 'murmela') AND is_production IN (FALSE, TRUE) AND maybe_user_token = ?
        ))",
                            user, user, user);
}

}  // namespace mysql_queries
