/*
 * Walks real payments in three steps: the namespaces that have them, then the users in one
 * namespace page by page, then one user's events. The result of one step is the input of the next.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

namespace mysql_queries {

// MAX skips nulls, so it is null just when no real payment in the namespace has a known user.
// HAVING drops such a namespace.
Result<std::vector<PaymentsNamespace>, DatabaseError> list_payments_namespaces_with_spend_activity(Transactor db) {
  // With this form of the query, the server can use the key to jump from one namespace to the next.
  return db.fetch_all<PaymentsNamespace>(R"(
      SELECT payments_namespace
      FROM user_spend_events
      WHERE is_production = TRUE
      GROUP BY payments_namespace
      HAVING MAX(maybe_user_token) IS NOT NULL)");
}

Result<std::vector<UserToken>, DatabaseError> list_user_tokens_with_spend_activity(Transactor db,
                                                                                   PaymentsNamespace payments_namespace,
                                                                                   const UserToken& after,
                                                                                   int64_t limit) {
  // DISTINCT is needed because a user can have many events. Comparing a null token with > is not
  // true, so payments without a user drop out. To continue, pass the last token of the previous
  // page.
  return db.fetch_all<UserToken>(R"(
      SELECT DISTINCT maybe_user_token
      FROM user_spend_events
      WHERE is_production = TRUE AND payments_namespace = ? AND maybe_user_token > ?
      ORDER BY maybe_user_token
      LIMIT ?)",
                                 payments_namespace, after, limit);
}

Result<std::vector<UserSpendEventRow>, DatabaseError> list_user_spend_events_for_user(
    Transactor db, const UserToken& user, PaymentsNamespace payments_namespace) {
  return db.fetch_all<UserSpendEventRow>(R"(
      SELECT payment_occurred_at, amount_usd_cents, event_type
      FROM user_spend_events
      WHERE maybe_user_token = ? AND payments_namespace = ? AND is_production = TRUE
      ORDER BY payment_occurred_at)",
                                         user, payments_namespace);
}

}  // namespace mysql_queries
