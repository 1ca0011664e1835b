/*
 * Checks the badge list through its JSON form, which covers the fields, their order and the format
 * of the grant time in one comparison.
 */
#include "schema/database/mysql_queries/queries/users/user_badges/user_badges.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

TEST(UserBadges, AreListedWithTheTimeOfTheGrant) {
  TestDatabase db;
  db.insert("badges",
            {{"slug", "early"}, {"title", "Early"}, {"description", "Was here"}, {"image_url", "/early.png"}});
  db.insert("badges", {{"slug", "other"}});
  auto grant = [&](const char* badge, const char* user) {
    db.insert("user_badges", {{"badge_slug", badge}, {"user_token", user}, {"created_at", "2024-05-01 12:00:00"}});
  };
  grant("early", "user_ann");
  // This slug has no row in badges, so the inner join drops the grant. With the grant to user_ben
  // filtered out as well, one badge is left.
  grant("unknown", "user_ann");
  grant("other", "user_ben");
  EXPECT_EQ(json::write(must(list_user_badges(db, UserToken("user_ann")))),
            R"([{"slug":"early","title":"Early","description":"Was here","image_url":"/early.png",)"
            R"("granted_at":"2024-05-01T12:00:00Z"}])");
}

}  // namespace
}  // namespace mysql_queries
