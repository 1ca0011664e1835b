/*
 * Checks the staff endpoints for roles, users and statistics by sending requests to a test server
 * and comparing the answers, often as exact JSON text. The accounts ann, ben and mod come from
 * StaffTest, and rows for the statistics are inserted directly into its database. Because the
 * texts are compared literally, renaming or reordering response fields breaks these tests.
 */
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

TEST_F(StaffTest, AssignsRoles) {
  auto roles = get("/moderation/roles/list");
  EXPECT_THAT(values(roles, "slug"), testing::UnorderedElementsAre("user", "mod", "admin"));
  EXPECT_THAT(roles, HasSubstr(R"({"slug":"mod","name":"Moderator","can_use_tts":true,)"));
  // Slugs are case-sensitive, and the role is checked before the user. So "Admin" gives 400
  // although nobody is no user either, and only the valid "admin" gets as far as the 404.
  EXPECT_EQ(post("/moderation/roles/nobody/edit", R"({"user_role_slug":"Admin"})"), "400 invalid user role");
  EXPECT_EQ(post("/moderation/roles/nobody/edit", R"({"user_role_slug":"admin"})"), "404");
  EXPECT_EQ(post("/moderation/roles/ann/edit", R"({"user_role_slug":"admin"})"), done);
  auto staff = get("/moderation/staff");
  EXPECT_THAT(values(staff, "username"), testing::UnorderedElementsAre("ann", "mod"));
  EXPECT_THAT(staff,
              HasSubstr(R"("display_name":"Ms ann","user_role_slug":"admin","user_role_name":"Administrator"})"));
}

TEST_F(StaffTest, ListsAllUsersAndHasItsOwnErrorFormat) {
  // The page parameter has no effect: asking for page 2 still returns all three accounts.
  EXPECT_THAT(values(get("/moderation/user/list?page=2"), "username"),
              testing::UnorderedElementsAre("ann", "ben", "mod"));
  EXPECT_EQ(server.ask("GET", "/moderation/user/list", as_ann).body,
            R"({"success":false,"error_type":"Unauthorized","error_message":"unauthorized"})");
  // A session that can't be read is not the same as a missing permission, so it ends in the
  // general 500 answer instead of the 401 above.
  auto forged = server.ask("GET", "/moderation/user/list", {{"Cookie", "session=forged"}});
  EXPECT_EQ(forged.status, 500);
  EXPECT_EQ(forged.body, R"({"success":false,"error_type":"ServerError","error_message":"server error"})");
}

TEST_F(StaffTest, CountsVoicesAndOnPremResults) {
  // One of the three voices is marked as deleted by its user, which leaves 3 in the full count and
  // 2 in the public one.
  server.db.insert_many("tts_models", 3, {{"token", "seq"}, {"user_deleted_at", "IF(seq = 1, NOW(), NULL)"}});
  EXPECT_EQ(get("/moderation/stats/tts_voices"),
            R"({"success":true,"all_voices_count_including_deleted":3,"public_voices_count":2})");
  // The total is the sample size, not the number of rows found. With 30 rows, 12 of them on-prem,
  // and the default size of 1000, the cloud count is the remainder, 1000 - 12 = 988.
  server.db.insert_many("tts_results", 30, {{"token", "seq"}, {"is_generated_on_prem", "seq <= 12"}});
  const std::string workers = "/moderation/stats/on_prem_workers";
  EXPECT_EQ(
      get(workers),
      R"({"success":true,"worker_mix_stats":{"total_records_sampled":1000,"on_prem_count":12,"cloud_count":988}})");
  EXPECT_EQ(value(get(workers + "?sample_size=0"), "total_records_sampled"), "100");
  EXPECT_EQ(value(get(workers + "?sample_size=10001"), "total_records_sampled"), "10000");
}

}  // namespace
