/*
 * Reads one user's stored summary in one namespace, or an empty optional if there is none.
 */
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

namespace mysql_queries {

// A user without a summary is a normal result, so callers must check the optional as well as the
// error.
Result<std::optional<UserSpendSummaryRecord>, DatabaseError> get_user_spend_summary(
    Transactor db, PaymentsNamespace payments_namespace, const UserToken& user) {
  // Nothing is recalculated here. Values that depend on the current date, such as
  // days_since_last_payment and the 7d sums, are as old as the last write of the row; updated_at
  // helps to judge that. The aliases add the maybe_ prefix of the record's fields to nullable
  // columns. The select list has the same names and order as UserSpendSummaryRecord, so change
  // both together.
  return db.fetch_optional<UserSpendSummaryRecord>(R"(
      SELECT
        payments_namespace,
        user_token,
        lifetime_gross_spend_usd_cents,
        lifetime_subscription_spend_usd_cents,
        lifetime_credits_spend_usd_cents,
        lifetime_refund_usd_cents,
        lifetime_net_spend_usd_cents,
        lifetime_payment_count,
        lifetime_refund_count,
        first_payment_at AS maybe_first_payment_at,
        first_spend_usd_cents,
        last_payment_at AS maybe_last_payment_at,
        last_spend_usd_cents,
        days_since_first_payment AS maybe_days_since_first_payment,
        days_since_last_payment AS maybe_days_since_last_payment,
        net_spend_7d_usd_cents,
        net_spend_prev_7d_usd_cents,
        net_spend_14d_usd_cents,
        net_spend_prev_14d_usd_cents,
        net_spend_30d_usd_cents,
        net_spend_prev_30d_usd_cents,
        net_spend_60d_usd_cents,
        net_spend_90d_usd_cents,
        net_spend_this_year_usd_cents,
        avg_weekly_net_spend_4w_usd_cents,
        avg_weekly_net_spend_12w_usd_cents,
        active_weeks_in_last_4,
        active_weeks_in_last_8,
        active_weeks_in_last_12,
        active_weeks_in_last_24,
        active_weeks_in_last_52,
        consecutive_active_weeks,
        consecutive_inactive_weeks,
        weeks_since_last_spend AS maybe_weeks_since_last_spend,
        is_active_subscriber,
        maybe_subscription_interval,
        maybe_reengagement_score,
        created_at,
        updated_at
      FROM user_spend_summaries
      WHERE payments_namespace = ? AND user_token = ?
      LIMIT 1)",
                                                   payments_namespace, user);
}

}  // namespace mysql_queries
