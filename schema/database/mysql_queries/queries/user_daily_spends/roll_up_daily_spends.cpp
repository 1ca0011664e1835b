/*
 * Sums up the spend events of one day per user and namespace, and stores such sums. The two
 * functions don't call each other: the caller passes each aggregate to the upsert, with the same
 * date. A repeated run replaces the sums instead of adding to them, so a day can be rolled up
 * again.
 */
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"

namespace mysql_queries {

Result<std::vector<DailySpendAggregate>, DatabaseError> aggregate_daily_spends_for_date(Transactor db, Date date) {
  // Midnight UTC. The range excludes its end, so a payment at the next midnight counts for the
  // next day only.
  DateTime start = std::chrono::sys_days(date);
  // Refunds are negative amounts. Events of 1000 (subscription_initial), 500
  // (credit_pack_purchase) and -300 give subscription 1000, credits 500, gross 1500, refund 300,
  // net 1200 and 2 payments. HAVING drops groups with nothing but zero amounts, yet keeps a
  // payment and refund that cancel out. The casts are needed because SUM returns a DECIMAL.
  return db.fetch_all<DailySpendAggregate>(R"(
      SELECT
        maybe_user_token AS user_token,
        payments_namespace,
        CAST(SUM(IF(amount_usd_cents > 0
                    AND event_type IN ('subscription_initial', 'subscription_renewal', 'subscription_proration_upgrade'),
                    amount_usd_cents, 0)) AS UNSIGNED) AS subscription_spend_usd_cents,
        CAST(SUM(IF(amount_usd_cents > 0 AND event_type = 'credit_pack_purchase', amount_usd_cents, 0)) AS UNSIGNED)
          AS credits_spend_usd_cents,
        CAST(SUM(IF(amount_usd_cents > 0, amount_usd_cents, 0)) AS UNSIGNED) AS gross_spend_usd_cents,
        CAST(SUM(IF(amount_usd_cents < 0, -amount_usd_cents, 0)) AS UNSIGNED) AS refund_usd_cents,
        CAST(SUM(amount_usd_cents) AS SIGNED) AS net_spend_usd_cents,
        CAST(SUM(amount_usd_cents > 0) AS UNSIGNED) AS payment_count,
        CAST(COALESCE(SUM(maybe_credits_granted), 0) AS UNSIGNED) AS credits_granted
      FROM user_spend_events
      WHERE maybe_user_token IS NOT NULL
        AND is_production = TRUE
        AND payment_occurred_at >= ?
        AND payment_occurred_at < ?
      GROUP BY maybe_user_token, payments_namespace
      HAVING SUM(amount_usd_cents <> 0) > 0)",
                                           start, start + std::chrono::days(1));
}

Result<void, DatabaseError> upsert_user_daily_spend(Transactor db, Date date, const DailySpendAggregate& spend) {
  // The payment count is capped at UINT32_MAX because UserDailySpendRow reads it back as 32 bits.
  TRY(db.execute(R"(
      INSERT INTO user_daily_spends
      SET user_token = ?, payments_namespace = ?, spend_date = ?,
        subscription_spend_usd_cents = ?, credits_spend_usd_cents = ?, gross_spend_usd_cents = ?, refund_usd_cents = ?,
        net_spend_usd_cents = ?, payment_count = ?, credits_granted = ?
      ON DUPLICATE KEY UPDATE
        subscription_spend_usd_cents = VALUES(subscription_spend_usd_cents),
        credits_spend_usd_cents = VALUES(credits_spend_usd_cents),
        gross_spend_usd_cents = VALUES(gross_spend_usd_cents),
        refund_usd_cents = VALUES(refund_usd_cents),
        net_spend_usd_cents = VALUES(net_spend_usd_cents),
        payment_count = VALUES(payment_count),
        credits_granted = VALUES(credits_granted))",
                 spend.user_token, spend.payments_namespace, date, spend.subscription_spend_usd_cents,
                 spend.credits_spend_usd_cents, spend.gross_spend_usd_cents, spend.refund_usd_cents,
                 spend.net_spend_usd_cents, std::min<uint64_t>(spend.payment_count, UINT32_MAX),
                 spend.credits_granted));
  return {};
}

}  // namespace mysql_queries
