/*
 * Tests referral codes against a test database: who holds a code before and after its deletion,
 * and which codes are listed in what order.
 */
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

const UserToken ann("user_ann"), ben("user_ben");

TEST(UserReferralCodes, CodeIsTakenUntilItIsDeleted) {
  TestDatabase db;
  UserReferralCodeToken first("urc_1"), second("urc_2");
  must(insert_referral_code(db, {first, "Ann26", "ann26", ann}));
  // The spelling differs, but the lower-case form is the same, and that is what makes it a
  // duplicate.
  auto taken = insert_referral_code(db, {second, "ANN26", "ann26", ben});
  ASSERT_FALSE(taken);
  EXPECT_TRUE(taken.error().is_duplicate());
  auto found = must(lookup_referral_code_by_code(db, "ann26"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->token, first);
  EXPECT_EQ(found->owner_user_token, ann);
  EXPECT_EQ(found->code, "Ann26");

  // Only the owner can delete the code, and only once, so the three calls return 0, 1 and 0.
  EXPECT_EQ(must(delete_referral_code(db, first, ben, "_deleted_1")), 0);
  EXPECT_EQ(must(delete_referral_code(db, first, ann, "_deleted_1")), 1);
  EXPECT_EQ(must(delete_referral_code(db, first, ann, "_deleted_2")), 0);
  EXPECT_FALSE(must(lookup_referral_code_by_code(db, "_deleted_1")));
  // The deleted row now holds "_deleted_1", so "ann26" is free for another user.
  must(insert_referral_code(db, {second, "ANN26", "ann26", ben}));
}

TEST(UserReferralCodes, LiveCodesAreListedOldestFirst) {
  TestDatabase db;
  // Inserted out of order, so that neither the order of insertion nor its reverse passes for the
  // order by date.
  for (int day : {2, 3, 1})
    db.insert(
        "user_referral_codes",
        {{"owner_user_token", ann}, {"code", fmt::format("{}", day)}, {"created_at", fmt::format("2026-01-0{}", day)}});
  // Neither a deleted code of ann nor a code of ben may appear in the list.
  db.insert("user_referral_codes", {{"owner_user_token", ann}, {"deleted_at", "2026-01-05"}});
  db.insert("user_referral_codes", {{"owner_user_token", ben}});
  std::vector<std::string> codes;
  for (const auto& code : must(list_referral_codes_for_user(db, ann))) codes.push_back(code.code);
  EXPECT_THAT(codes, testing::ElementsAre("1", "2", "3"));
}

}  // namespace
}  // namespace mysql_queries
