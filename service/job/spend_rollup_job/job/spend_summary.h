#pragma once
// What a user's payments in one product line say about them.
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

// All that the events alone tell; they come oldest first. Their sign says what is a payment and what a refund, whatever
// their type. Days are 24 hours counted back from now; weeks begin on Monday, in UTC.
mysql_queries::UserSpendSummaryRecord compute_summary(std::span<const mysql_queries::UserSpendEventRow> events,
                                                      DateTime now);

struct ReengagementRule {
  double value_cap_dollars;        // spending more than this gives no more points
  uint32_t active_threshold_days;  // who has paid within these has not left
  double decay_days;               // after so many more, having left lately gives no points
};
// How much it is worth to win a user back, from 0 to 1000: 700 for what they spent, 300 for how lately they left.
uint32_t reengagement_score(const mysql_queries::UserSpendSummaryRecord& summary, const ReengagementRule& rule);
