/*
 * Declares the stored spend summary of a user and the queries around it. upsert_user_spend_summary
 * writes a whole record and get_user_spend_summary reads it back, while the two list functions
 * rank the stored rows and add profile data from users. Because they read stored figures, their
 * results are as current as the last upsert.
 */
#pragma once
// Summaries of each user's payments per namespace: sums in US cents, and scores. They are calculated from
// user_spend_events.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// The key is payments_namespace with user_token, so a user can have one summary in several
// namespaces.
struct UserSpendSummaryRecord {
  PaymentsNamespace payments_namespace;
  UserToken user_token;
  uint64_t lifetime_gross_spend_usd_cents;
  uint64_t lifetime_subscription_spend_usd_cents;
  uint64_t lifetime_credits_spend_usd_cents;
  uint64_t lifetime_refund_usd_cents;
  // Unsigned, unlike the net sums per window below, so it cannot hold a negative net.
  uint64_t lifetime_net_spend_usd_cents;
  uint32_t lifetime_payment_count;
  uint32_t lifetime_refund_count;
  std::optional<DateTime> maybe_first_payment_at;
  // A plain number cannot say that there was no payment. Check maybe_first_payment_at for that,
  // and maybe_last_payment_at for last_spend_usd_cents.
  uint64_t first_spend_usd_cents;
  std::optional<DateTime> maybe_last_payment_at;
  uint64_t last_spend_usd_cents;
  // Stored as a number, so it does not grow by itself as days pass. The same holds for the other
  // day and week counts.
  std::optional<uint32_t> maybe_days_since_first_payment;
  std::optional<uint32_t> maybe_days_since_last_payment;
  // Signed because refunds can exceed payments within a window: if a payment of 1000 lies before
  // it and the refund inside it, the net is -1000.
  int64_t net_spend_7d_usd_cents;
  int64_t net_spend_prev_7d_usd_cents;
  int64_t net_spend_14d_usd_cents;
  int64_t net_spend_prev_14d_usd_cents;
  int64_t net_spend_30d_usd_cents;
  int64_t net_spend_prev_30d_usd_cents;
  int64_t net_spend_60d_usd_cents;
  int64_t net_spend_90d_usd_cents;
  int64_t net_spend_this_year_usd_cents;
  int64_t avg_weekly_net_spend_4w_usd_cents;
  int64_t avg_weekly_net_spend_12w_usd_cents;
  uint8_t active_weeks_in_last_4;
  uint8_t active_weeks_in_last_8;
  uint8_t active_weeks_in_last_12;
  uint8_t active_weeks_in_last_24;
  uint8_t active_weeks_in_last_52;
  uint32_t consecutive_active_weeks;
  uint32_t consecutive_inactive_weeks;
  std::optional<uint32_t> maybe_weeks_since_last_spend;
  bool is_active_subscriber;
  std::optional<std::string> maybe_subscription_interval;
  // Empty is distinct from 0 here, but list_reengagement_candidates leaves out both.
  std::optional<uint32_t> maybe_reengagement_score;
  DateTime created_at;
  DateTime updated_at;
};
Result<std::optional<UserSpendSummaryRecord>, DatabaseError> get_user_spend_summary(
    Transactor db, PaymentsNamespace payments_namespace, const UserToken& user);
// Replaces the user's summary in that namespace. The database sets created_at and updated_at itself.
Result<void, DatabaseError> upsert_user_spend_summary(Transactor db, const UserSpendSummaryRecord& summary);

// Carries the sums of all windows whichever one is used for sorting, so the row has the same shape
// for any window text.
struct TopUserByNetSpend {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_gravatar_hash;
  uint64_t lifetime_net_spend_usd_cents;
  int64_t net_spend_7d_usd_cents;
  int64_t net_spend_14d_usd_cents;
  int64_t net_spend_30d_usd_cents;
  int64_t net_spend_60d_usd_cents;
  int64_t net_spend_90d_usd_cents;
  int64_t net_spend_this_year_usd_cents;
  bool is_active_subscriber;
  std::optional<uint32_t> maybe_reengagement_score;
};
// The window is "7d", "14d", "30d", "60d", "90d" or "1y". Any other text means all time.
Result<std::vector<TopUserByNetSpend>, DatabaseError> list_top_users_by_net_spend(Transactor db,
                                                                                  PaymentsNamespace payments_namespace,
                                                                                  std::string_view window,
                                                                                  int64_t limit, int64_t offset);

struct ReengagementCandidate {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_gravatar_hash;
  // Not optional, unlike in the summary, because the query returns no rows with a null score.
  uint32_t reengagement_score;
  uint64_t lifetime_net_spend_usd_cents;
  std::optional<DateTime> maybe_last_payment_at;
  std::optional<uint32_t> maybe_days_since_last_payment;
  std::optional<uint32_t> maybe_weeks_since_last_spend;
  bool is_active_subscriber;
};
// Lists the users whose score is above 0, highest score first.
Result<std::vector<ReengagementCandidate>, DatabaseError> list_reengagement_candidates(
    Transactor db, PaymentsNamespace payments_namespace, int64_t limit, int64_t offset);

}  // namespace mysql_queries
