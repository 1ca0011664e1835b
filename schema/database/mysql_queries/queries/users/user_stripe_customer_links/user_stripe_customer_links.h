#pragma once
// The Stripe customers of each user. If a user has several in one namespace, the oldest one counts.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UserStripeCustomerLink {
  UserToken user_token;
  PaymentsNamespace payments_namespace;
  std::string stripe_customer_id;
};
Result<void, DatabaseError> upsert_user_stripe_customer_link(Transactor db, const UserStripeCustomerLink& link);
Result<std::optional<UserStripeCustomerLink>, DatabaseError> find_user_stripe_customer_link(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace);
// Lists the oldest first.
Result<std::vector<UserStripeCustomerLink>, DatabaseError> list_user_stripe_customer_links_for_user(
    Transactor db, const UserToken& user);
Result<void, DatabaseError> delete_user_stripe_customer_link(Transactor db, const UserToken& user,
                                                             std::string_view stripe_customer_id);

}  // namespace mysql_queries
