#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

Result<std::vector<ActiveUserSubscription>, DatabaseError> list_active_user_subscriptions(Transactor db,
                                                                                          std::string_view user_token) {
  return db.fetch_all<ActiveUserSubscription>(R"(
      SELECT
        user_token,
        subscription_namespace,
        subscription_product_slug,
        subscription_expires_at
      FROM user_subscriptions
      WHERE user_token = ?
        AND subscription_expires_at > CURRENT_TIMESTAMP
      ORDER BY id ASC)",
                                              user_token);
}

}  // namespace mysql_queries
