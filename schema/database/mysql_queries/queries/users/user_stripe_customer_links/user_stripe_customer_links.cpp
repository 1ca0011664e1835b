#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"

namespace mysql_queries {

Result<void, DatabaseError> upsert_user_stripe_customer_link(Transactor db, const UserStripeCustomerLink& link) {
  TRY(db.execute(R"(
      INSERT INTO user_stripe_customer_links
      SET user_token = ?, payments_namespace = ?, stripe_customer_id = ?
      ON DUPLICATE KEY UPDATE updated_at = CURRENT_TIMESTAMP)",
                 link.user_token, link.payments_namespace, link.stripe_customer_id));
  return {};
}

Result<std::optional<UserStripeCustomerLink>, DatabaseError> find_user_stripe_customer_link(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace) {
  return db.fetch_optional<UserStripeCustomerLink>(R"(
      SELECT user_token, payments_namespace, stripe_customer_id
      FROM user_stripe_customer_links
      WHERE user_token = ? AND payments_namespace = ?
      ORDER BY id ASC
      LIMIT 1)",
                                                   user, payments_namespace);
}

Result<std::vector<UserStripeCustomerLink>, DatabaseError> list_user_stripe_customer_links_for_user(
    Transactor db, const UserToken& user) {
  return db.fetch_all<UserStripeCustomerLink>(R"(
      SELECT user_token, payments_namespace, stripe_customer_id
      FROM user_stripe_customer_links
      WHERE user_token = ?
      ORDER BY id ASC)",
                                              user);
}

Result<void, DatabaseError> delete_user_stripe_customer_link(Transactor db, const UserToken& user,
                                                             std::string_view stripe_customer_id) {
  TRY(db.execute("DELETE FROM user_stripe_customer_links WHERE user_token = ? AND stripe_customer_id = ?", user,
                 stripe_customer_id));
  return {};
}

}  // namespace mysql_queries
