/*
 * Three ways to write the Stripe customer id, each as one UPDATE that decides by the value stored
 * at that moment.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<void, DatabaseError> update_user_record_with_new_stripe_customer_id(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id) {
  return update_user(db, user, "maybe_stripe_customer_id = ?", maybe_stripe_customer_id);
}

Result<void, DatabaseError> set_stripe_customer_id_of_user_without_one(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id) {
  // COALESCE keeps an existing id: cus_2 is stored over NULL, but not over cus_1.
  return update_user(db, user, "maybe_stripe_customer_id = COALESCE(maybe_stripe_customer_id, ?)",
                     maybe_stripe_customer_id);
}

Result<void, DatabaseError> forget_stripe_customer_id_of_user(Transactor db, const UserToken& user,
                                                              std::string_view stripe_customer_id) {
  // NULLIF gives NULL if both ids are equal: forgetting cus_1 leaves a stored cus_2.
  return update_user(db, user, "maybe_stripe_customer_id = NULLIF(maybe_stripe_customer_id, ?)", stripe_customer_id);
}

}  // namespace mysql_queries
