#pragma once
// Calculates statistics about a user's payments in one product line.
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

// Calculates the fields that depend only on the events, which must be sorted from the oldest to the newest. An event's
// sign determines whether it is a payment or a refund, whatever its type. A day is a period of 24 hours, counted back
// from `now`. Weeks begin on Monday, in UTC.
mysql_queries::UserSpendSummaryRecord compute_summary(std::span<const mysql_queries::UserSpendEventRow> events,
                                                      DateTime now);

struct ReengagementRule {
  double value_cap_dollars;        // spending more than this adds no points
  uint32_t active_threshold_days;  // users who paid within this many days score 0, because they are still active
  double decay_days;               // the points for recency drop to 0 over this many further days
};
// Returns how valuable it is to win a user back, from 0 to 1000: up to 700 for what they spent, and up to 300 for how
// recently they stopped paying.
uint32_t reengagement_score(const mysql_queries::UserSpendSummaryRecord& summary, const ReengagementRule& rule);
