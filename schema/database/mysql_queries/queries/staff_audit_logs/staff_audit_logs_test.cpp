/*
 * Writes three audit entries and lists them to check the order, the names joined from the users
 * table, and paging. The entries cover a target that is a user, one that isn't, and none at all.
 */
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

TEST(StaffAuditLogs, AreListedNewestFirstWithTheNamesOfTheirUsers) {
  TestDatabase db;
  make_user(db, {.username = "mod"});
  make_user(db, {.username = "ann"});
  // Varies only the entity and the staff member. The type is User even for "wallet_1", so names
  // depend on the token matching, not on the type.
  auto log = [&](std::optional<std::string> entity, const char* staff) {
    return must(insert_staff_audit_log(db, {.audit_action = StaffAuditAction::BanUser,
                                            .maybe_entity_type = StaffAuditEntityType::User,
                                            .maybe_entity_token = std::move(entity),
                                            .staff_user_token = UserToken(staff),
                                            .staff_ip_address = "10.0.0.1"}));
  };
  // The literal tokens rely on make_user deriving "user_ann" from the username "ann".
  auto about_ann = log("user_ann", "user_mod");
  // Neither token matches a user. The entry must still be listed with its staff token, but without
  // names.
  log("wallet_1", "user_gone");
  log({}, "user_mod");

  auto entries = must(list_staff_audit_logs(db, {}, 10));
  ASSERT_THAT(entries, SizeIs(3));
  const auto& oldest = entries[2];
  EXPECT_EQ(oldest.details.token, about_ann);
  EXPECT_EQ(oldest.details.audit_action, "ban_user");
  EXPECT_EQ(oldest.details.maybe_entity_type, "user");
  EXPECT_EQ(oldest.details.maybe_entity_token, "user_ann");
  EXPECT_EQ(oldest.details.maybe_target_username, "ann");
  EXPECT_EQ(oldest.details.maybe_target_display_name, "Ms ann");
  EXPECT_EQ(oldest.details.staff_username, "mod");
  EXPECT_EQ(oldest.details.staff_display_name, "Ms mod");
  EXPECT_EQ(oldest.details.staff_ip_address, "10.0.0.1");
  EXPECT_EQ(entries[1].details.maybe_target_username, std::nullopt);
  EXPECT_EQ(entries[1].details.staff_user_token, UserToken("user_gone"));
  EXPECT_EQ(entries[1].details.staff_username, std::nullopt);
  EXPECT_EQ(entries[0].details.maybe_entity_token, std::nullopt);

  // Continuing after the newest entry returns the second one, which shows that the cursor's own
  // entry is not repeated.
  auto older = must(list_staff_audit_logs(db, entries[0].id, 1));
  ASSERT_THAT(older, SizeIs(1));
  EXPECT_EQ(older[0].id, entries[1].id);
  // Nothing is older than the oldest entry, so paging ends with an empty page, not an error.
  EXPECT_THAT(must(list_staff_audit_logs(db, oldest.id, 10)), IsEmpty());
  EXPECT_THAT(must(list_staff_audit_logs(db, {}, 0)), IsEmpty());
}

}  // namespace
}  // namespace mysql_queries
