/*
 * Checks that an audit entry shares the fate of the transaction it is written in, and that its
 * fields reach the right columns.
 */
#include "schema/database/mysql_queries/queries/audit_logs/audit_logs.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {

TEST(AuditLogs, EntryIsPartOfItsTransaction) {
  TestDatabase db;
  AuditLog entry{
      .entity_type = AuditLogEntityType::MediaFile,
      .entity_token = "m_1",
      .entity_action = AuditLogEntityAction::Delete,
      .maybe_actor_anonymous_visitor_token = AnonymousVisitorTrackingToken("avt_1"),
      .is_actor_moderator = true,
      .actor_ip_address = "10.0.0.1",
  };
  {
    // The rolled-back entry must leave no row, or the count at the end would be 2.
    auto transaction = must(db.pool().begin());
    must(insert_audit_log(transaction, entry));
    must(transaction.rollback());
  }
  auto token = must(insert_audit_log(db, entry));
  auto row = must(Transactor(db).fetch_one<std::string>(
      "SELECT CONCAT_WS(' ', token, entity_type, entity_token, entity_action, IFNULL(maybe_actor_user_token, '-'),"
      " maybe_actor_anonymous_visitor_token, is_actor_moderator, actor_ip_address) FROM audit_logs"));
  // The actor is a visitor without a user token, shown as '-' because CONCAT_WS would drop a NULL.
  EXPECT_EQ(row, token.text + " media_file m_1 delete - avt_1 1 10.0.0.1");
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM audit_logs")), 1);
}

}  // namespace mysql_queries
