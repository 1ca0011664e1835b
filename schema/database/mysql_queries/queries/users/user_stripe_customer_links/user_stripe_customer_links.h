#pragma once
// The Stripe customers of a user. There may be several in a namespace; the oldest counts.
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
// Oldest first.
Result<std::vector<UserStripeCustomerLink>, DatabaseError> list_user_stripe_customer_links_for_user(
    Transactor db, const UserToken& user);
Result<void, DatabaseError> delete_user_stripe_customer_link(Transactor db, const UserToken& user,
                                                             std::string_view stripe_customer_id);

}  // namespace mysql_queries
