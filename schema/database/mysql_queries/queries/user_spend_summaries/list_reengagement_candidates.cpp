/*
 * Pages through the users of a namespace who have a positive reengagement score, joined with their
 * profile data.
 */
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

namespace mysql_queries {

Result<std::vector<ReengagementCandidate>, DatabaseError> list_reengagement_candidates(
    Transactor db, PaymentsNamespace payments_namespace, int64_t limit, int64_t offset) {
  // A null score fails the > 0 test just as 0 does, so the result can use a plain integer for it.
  // Summaries without a users row are dropped by the join. The summary id orders equal scores, so
  // that OFFSET pages stay consistent.
  return db.fetch_all<ReengagementCandidate>(R"(
      SELECT
        s.user_token,
        u.username,
        u.display_name,
        u.email_gravatar_hash,
        s.maybe_reengagement_score AS reengagement_score,
        s.lifetime_net_spend_usd_cents,
        s.last_payment_at AS maybe_last_payment_at,
        s.days_since_last_payment AS maybe_days_since_last_payment,
        s.weeks_since_last_spend AS maybe_weeks_since_last_spend,
        s.is_active_subscriber
      FROM user_spend_summaries s
      JOIN users u ON u.token = s.user_token
      WHERE s.payments_namespace = ? AND s.maybe_reengagement_score > 0
      ORDER BY s.maybe_reengagement_score DESC, s.id ASC
      LIMIT ? OFFSET ?)",
                                             payments_namespace, limit, offset);
}

}  // namespace mysql_queries
