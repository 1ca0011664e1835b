/*
 * Ranks the users of a namespace by one of the stored net spend sums, chosen at run time by the
 * window text.
 */
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

namespace mysql_queries {

Result<std::vector<TopUserByNetSpend>, DatabaseError> list_top_users_by_net_spend(Transactor db,
                                                                                  PaymentsNamespace payments_namespace,
                                                                                  std::string_view window,
                                                                                  int64_t limit, int64_t offset) {
  // The window is bound as a value and CASE picks the sort column: "30d" sorts by
  // net_spend_30d_usd_cents, while "2w" matches no branch and falls to the lifetime sum. That sum
  // is unsigned and the others are signed, so the cast gives all branches one type. The window
  // affects the order alone: users with zero or negative spend in it are still listed.
  return db.fetch_all<TopUserByNetSpend>(R"(
      SELECT
        s.user_token,
        u.username,
        u.display_name,
        u.email_gravatar_hash,
        s.lifetime_net_spend_usd_cents,
        s.net_spend_7d_usd_cents,
        s.net_spend_14d_usd_cents,
        s.net_spend_30d_usd_cents,
        s.net_spend_60d_usd_cents,
        s.net_spend_90d_usd_cents,
        s.net_spend_this_year_usd_cents,
        s.is_active_subscriber,
        s.maybe_reengagement_score
      FROM user_spend_summaries s
      JOIN users u ON u.token = s.user_token
      WHERE s.payments_namespace = ?
      ORDER BY
        CASE ?
          WHEN '7d' THEN s.net_spend_7d_usd_cents
          WHEN '14d' THEN s.net_spend_14d_usd_cents
          WHEN '30d' THEN s.net_spend_30d_usd_cents
          WHEN '60d' THEN s.net_spend_60d_usd_cents
          WHEN '90d' THEN s.net_spend_90d_usd_cents
          WHEN '1y' THEN s.net_spend_this_year_usd_cents
          ELSE CAST(s.lifetime_net_spend_usd_cents AS SIGNED)
        END DESC,
        s.id ASC
      LIMIT ? OFFSET ?)",
                                         payments_namespace, window, limit, offset);
}

}  // namespace mysql_queries
