/*
 * Ranks users by net spend from window_start onwards, adding up their events in SQL. The window
 * has no upper end.
 */
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"

namespace mysql_queries {

Result<std::vector<TopSpenderForWindow>, DatabaseError> list_top_spenders_for_window(
    Transactor db, DateTime window_start, std::optional<std::string_view> maybe_namespace, int64_t limit,
    int64_t offset) {
  // Payments of 1000 and 500 and a refund of -1000 give gross 1500, refund 1000, net 500 and a
  // payment count of 2. SUM yields a decimal in MySQL, hence the casts to integers. COALESCE turns
  // a sum of nothing but null credits into 0. The token as second sort key keeps OFFSET pages
  // stable between users with equal net spend.
  return db.fetch_all<TopSpenderForWindow>(R"(
      SELECT
        e.maybe_user_token AS user_token,
        u.username,
        u.display_name,
        u.email_gravatar_hash,
        CAST(SUM(CASE WHEN e.amount_usd_cents > 0 THEN e.amount_usd_cents ELSE 0 END) AS UNSIGNED)
          AS gross_spend_usd_cents,
        CAST(SUM(CASE WHEN e.amount_usd_cents < 0 THEN -e.amount_usd_cents ELSE 0 END) AS UNSIGNED) AS refund_usd_cents,
        CAST(SUM(e.amount_usd_cents) AS SIGNED) AS net_spend_usd_cents,
        CAST(SUM(CASE WHEN e.amount_usd_cents > 0 THEN 1 ELSE 0 END) AS UNSIGNED) AS payment_count,
        CAST(COALESCE(SUM(e.maybe_credits_granted), 0) AS UNSIGNED) AS credits_granted
      FROM user_spend_events e
      JOIN users u ON u.token = e.maybe_user_token
      WHERE e.maybe_user_token IS NOT NULL
        AND e.is_production = TRUE
        AND e.payment_occurred_at >= ?
        AND (? IS NULL OR e.payments_namespace = ?)
      GROUP BY e.maybe_user_token, u.username, u.display_name, u.email_gravatar_hash
      ORDER BY SUM(e.amount_usd_cents) DESC, e.maybe_user_token ASC
      LIMIT ? OFFSET ?)",
                                           window_start, maybe_namespace, maybe_namespace, limit, offset);
}

}  // namespace mysql_queries
