#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

// The start of the current month is calculated from the start of the period, not from the last month. So a period that
// starts on January 31 has months that begin on February 28 and on March 31.
static constexpr std::string_view select_due_months = R"(
      WITH plans AS (
        SELECT
          user_token,
          subscription_product_slug,
          maybe_stripe_subscription_id AS stripe_subscription_id,
          current_billing_period_start_at AS start_at,
          PERIOD_DIFF(EXTRACT(YEAR_MONTH FROM CURRENT_TIMESTAMP),
                      EXTRACT(YEAR_MONTH FROM current_billing_period_start_at)) AS months
        FROM user_subscriptions
        WHERE subscription_namespace = 'zentile'
          AND maybe_stripe_recurring_interval = 'year'
          AND maybe_stripe_subscription_status = 'active'
          AND maybe_stripe_invoice_is_paid
          AND current_billing_period_start_at + INTERVAL 1 MONTH <= CURRENT_TIMESTAMP
          AND current_billing_period_end_at > CURRENT_TIMESTAMP
      ), current_months AS (
        SELECT
          user_token,
          subscription_product_slug,
          stripe_subscription_id,
          CONCAT(stripe_subscription_id, ' ',
                 DATE(start_at + INTERVAL months - (start_at + INTERVAL months MONTH > CURRENT_TIMESTAMP) MONTH))
            AS ledger_ref
        FROM plans
      )
      SELECT user_token, subscription_product_slug, stripe_subscription_id, ledger_ref
      FROM current_months
      LEFT JOIN wallet_ledger_entries ON maybe_entity_ref = ledger_ref
      WHERE wallet_ledger_entries.id IS NULL)";

Result<std::vector<MonthOfYearlyPlan>, DatabaseError> list_due_months_of_yearly_plans(Transactor db) {
  return db.fetch_all<MonthOfYearlyPlan>(select_due_months);
}

Result<std::optional<MonthOfYearlyPlan>, DatabaseError> find_due_month_of_yearly_plan(
    Transactor db, std::string_view stripe_subscription_id) {
  return db.fetch_optional<MonthOfYearlyPlan>(fmt::format("{} AND stripe_subscription_id = ?", select_due_months),
                                              stripe_subscription_id);
}

}  // namespace mysql_queries
