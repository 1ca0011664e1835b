#pragma once
// The payments of each user per day (UTC), in US cents. They are calculated from user_spend_events.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UserDailySpendRow {
  PaymentsNamespace payments_namespace;
  Date spend_date;
  uint64_t subscription_spend_usd_cents;
  uint64_t credits_spend_usd_cents;
  uint64_t gross_spend_usd_cents;
  uint64_t refund_usd_cents;
  int64_t net_spend_usd_cents;
  uint32_t payment_count;
  uint64_t credits_granted;
  DateTime created_at;
  DateTime updated_at;
};
// Lists the newest day first.
Result<std::vector<UserDailySpendRow>, DatabaseError> list_user_daily_spends(Transactor db, const UserToken& user,
                                                                             PaymentsNamespace payments_namespace,
                                                                             int64_t limit, int64_t offset);

struct DailySpendAggregate {
  UserToken user_token;
  PaymentsNamespace payments_namespace;
  uint64_t subscription_spend_usd_cents;
  uint64_t credits_spend_usd_cents;
  uint64_t gross_spend_usd_cents;
  uint64_t refund_usd_cents;
  int64_t net_spend_usd_cents;
  uint64_t payment_count;
  uint64_t credits_granted;
};
// Returns the sums of one day's real payments, without test payments. There is one row for each user and namespace with
// a payment or refund on that day.
Result<std::vector<DailySpendAggregate>, DatabaseError> aggregate_daily_spends_for_date(Transactor db, Date date);
Result<void, DatabaseError> upsert_user_daily_spend(Transactor db, Date date, const DailySpendAggregate& spend);

}  // namespace mysql_queries
