/*
 * Checks the role list, including its JSON form, and the staff list against a test database.
 */
#include "schema/database/mysql_queries/queries/users/user_roles/user_roles.h"

#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::UnorderedElementsAre;

TEST(UserRoles, AreListedWithTheirPermissions) {
  TestDatabase db;
  db.insert("user_roles", {{"slug", "helper"},
                           {"name", "Helper"},
                           {"can_use_w2l", -1},
                           {"created_at", "2024-05-01 12:00:00"},
                           {"updated_at", "2024-05-02 12:00:00"}});
  auto roles = must(list_user_roles(db));
  // The test database already has three roles, and the helper is the fourth.
  EXPECT_EQ(roles.size(), 4);
  auto helper = std::ranges::find(roles, "helper", &UserRoleForList::slug);
  ASSERT_NE(helper, roles.end());
  auto json = json::write(*helper);
  // The permissions stand directly beside slug and name, not in a nested object, because the field
  // is Flattened. The flags that the insert left out come back as false.
  EXPECT_TRUE(json.starts_with(R"({"slug":"helper","name":"Helper","can_use_tts":false,"can_use_w2l":true,)")) << json;
  EXPECT_TRUE(json.ends_with(
      R"("can_delete_users":false,"created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"})"))
      << json;
}

TEST(UserRoles, StaffHaveAnotherRoleThanUser) {
  TestDatabase db;
  make_user(db, {.username = "ann"});
  // No row in user_roles has the slug "gone", so the join in list_staff drops ben although his
  // role isn't "user".
  make_user(db, {.username = "ben", .role = "gone"});
  make_user(db, {.username = "cai", .role = "mod", .columns = {{"mod_deleted_at", "2024-05-01 12:00:00"}}});
  make_user(db, {.username = "dee", .role = "admin", .columns = {{"is_banned", true}}});
  std::vector<std::string> staff;
  for (const auto& member : must(list_staff(db)))
    staff.push_back(fmt::format("{} {} {}", member.username, member.user_role_slug, member.user_role_name));
  // Cai was deleted by a moderator and dee is banned, yet both are listed. Ann is missing, because
  // make_user gave her no staff role.
  EXPECT_THAT(staff, UnorderedElementsAre("cai mod Moderator", "dee admin Administrator"));
}

}  // namespace
}  // namespace mysql_queries
