/*
 * Reads one page of the stored daily sums of a user within a single payments namespace.
 */
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"

namespace mysql_queries {

Result<std::vector<UserDailySpendRow>, DatabaseError> list_user_daily_spends(Transactor db, const UserToken& user,
                                                                             PaymentsNamespace payments_namespace,
                                                                             int64_t limit, int64_t offset) {
  // The offset counts from the newest day: with three days stored, a limit of 10 and an offset of
  // 2 return just the oldest. A day added between two calls shifts the later pages by one.
  return db.fetch_all<UserDailySpendRow>(R"(
      SELECT
        payments_namespace,
        spend_date,
        subscription_spend_usd_cents,
        credits_spend_usd_cents,
        gross_spend_usd_cents,
        refund_usd_cents,
        net_spend_usd_cents,
        payment_count,
        credits_granted,
        created_at,
        updated_at
      FROM user_daily_spends
      WHERE user_token = ? AND payments_namespace = ?
      ORDER BY spend_date DESC
      LIMIT ? OFFSET ?)",
                                         user, payments_namespace, limit, offset);
}

}  // namespace mysql_queries
