#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

namespace mysql_queries {

Result<bool, DatabaseError> claim_stripe_webhook_event(mysql::Transaction& transaction,
                                                       std::string_view stripe_event_id,
                                                       std::string_view stripe_event_type,
                                                       DateTime stripe_event_created_at) {
  TRY(Transactor(transaction)
          .execute(R"(
      INSERT INTO stripe_webhook_event_logs
      SET stripe_event_id = ?, stripe_event_type = ?, stripe_event_created_at = ?, should_ignore_retry = FALSE
      ON DUPLICATE KEY UPDATE stripe_event_id = stripe_event_id)",
                   stripe_event_id, stripe_event_type, stripe_event_created_at));
  bool is_settled = TRY(Transactor(transaction)
                            .fetch_one<bool>(R"(
      SELECT should_ignore_retry
      FROM stripe_webhook_event_logs
      WHERE stripe_event_id = ?
      FOR UPDATE)",
                                             stripe_event_id));
  return !is_settled;
}

}  // namespace mysql_queries
