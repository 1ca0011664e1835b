/*
 * Stores referrals with insert_user_referral, then reads them back through both list functions to
 * check order, cursors, limits and the joined user columns. A referral whose invited user or
 * referrer has no users row must not show up in the lists.
 */
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Reduces the rows to usernames so that one matcher checks both content and order.
std::vector<std::string> invited(const std::vector<UserReferralListItem>& referrals) {
  std::vector<std::string> names;
  for (const auto& referral : referrals) names.push_back(referral.invited_username);
  return names;
}

TEST(UserReferrals, AreListedNewestFirst) {
  TestDatabase db;
  for (auto name : {"ann", "ben", "one", "two", "three", "four"}) make_user(db, {.username = name});
  // The 1000-character URL is compared in full below, so a column that shortens it fails the test.
  auto refer = [&](const char* who, const char* by) {
    must(insert_user_referral(db, {.invited_user_token = UserToken(who),
                                   .referrer_user_token = UserToken(by),
                                   .maybe_referral_url = std::string(1000, 'u'),
                                   .maybe_landing_url = "landing"}));
  };
  refer("user_one", "user_ann");
  refer("user_two", "user_ben");
  refer("user_three", "user_ann");
  // No user "gone" is created. This referral lacks its invited user and the next one lacks its
  // referrer, so neither may be listed.
  refer("user_gone", "user_ann");
  refer("user_four", "user_gone");
  refer("user_four", "user_ann");

  auto all = must(list_global_user_referrals(db, {}, 10));
  EXPECT_THAT(invited(all), ElementsAre("four", "three", "two", "one"));
  // The cursor is exclusive: all[1] is "three", so the page starts at "two".
  EXPECT_THAT(invited(must(list_global_user_referrals(db, all[1].id, 1))), ElementsAre("two"));
  EXPECT_THAT(must(list_global_user_referrals(db, all[3].id, 10)), IsEmpty());
  EXPECT_THAT(invited(must(list_user_referrals_for_user(db, "ann", {}, 2))), ElementsAre("four", "three"));
  // Continues ann's list after "three". It skips "two", whom ben referred.
  EXPECT_THAT(invited(must(list_user_referrals_for_user(db, "ann", all[1].id, 2))), ElementsAre("one"));
  EXPECT_THAT(must(list_user_referrals_for_user(db, "nobody", {}, 2)), IsEmpty());

  EXPECT_EQ(all[2].invited_display_name, "Ms two");
  EXPECT_EQ(all[2].invited_email_address, "two@example.com");
  EXPECT_EQ(all[2].referrer_user_token.text, "user_ben");
  EXPECT_EQ(all[2].referrer_username, "ben");
  EXPECT_EQ(all[2].referrer_display_name, "Ms ben");
  EXPECT_EQ(all[2].maybe_referral_code_token, std::nullopt);
  EXPECT_EQ(all[2].maybe_referral_url, std::string(1000, 'u'));
  EXPECT_EQ(all[2].maybe_landing_url, "landing");
}

}  // namespace
}  // namespace mysql_queries
