/*
 * Records four changes for two users and pages through those of one. The pages must come newest
 * first, leave out the other user's change, and name the changer only where the token belongs to
 * an existing user.
 */
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(UserEmailChanges, AreListedNewestFirstWithTheUserWhoMadeThem) {
  TestDatabase db;
  auto ann = make_user(db, {.username = "ann"});
  auto mod = make_user(db, {.username = "mod"});
  auto change = [&](std::string to, const UserToken& user, std::optional<UserToken> changer) {
    must(insert_user_email_change(db, {user, "old@example.com", to, "10.0.0.1", changer}));
  };
  change("a", ann, mod);
  change("b", ann, std::nullopt);
  // Here mod is the subject as well as the changer. It must not show up among ann's changes.
  change("other", mod, mod);
  // No user has this token. An inner join on the changer would drop the row, but it must be listed
  // without a changer.
  change("c", ann, UserToken("user_gone"));

  auto list = [&](std::optional<uint64_t> cursor, uint32_t page_size) {
    return must(list_user_email_changes_for_user(db, ann.text, cursor, page_size));
  };
  auto new_emails = [](const std::vector<UserEmailChangeRow>& rows) {
    std::vector<std::string> emails;
    for (const auto& row : rows) emails.push_back(row.new_email);
    return emails;
  };
  auto newest = list(std::nullopt, 2);
  EXPECT_THAT(new_emails(newest), ElementsAre("c", "b"));
  EXPECT_FALSE(newest[0].maybe_changed_by_user);
  EXPECT_FALSE(newest[1].maybe_changed_by_user);

  // The cursor is the id of "b", the last row of the first page, so only "a" remains although the
  // page has room for two.
  auto older = list(newest[1].id, 2);
  EXPECT_THAT(new_emails(older), ElementsAre("a"));
  EXPECT_EQ(older[0].old_email, "old@example.com");
  EXPECT_EQ(older[0].ip_address, "10.0.0.1");
  EXPECT_EQ(
      debug(older[0].user),
      fmt::format("ModeratorUserEmailChangeUserSummary {{ user_token: {}, username: \"ann\", display_name: \"Ms ann\", "
                  "gravatar_hash: \"hash_ann\" }}",
                  debug(ann)));
  EXPECT_EQ(
      debug(older[0].maybe_changed_by_user),
      fmt::format(
          "Some(ModeratorUserEmailChangeUserSummary {{ user_token: {}, username: \"mod\", display_name: \"Ms mod\", "
          "gravatar_hash: \"hash_mod\" }})",
          debug(mod)));
  // Paging past the oldest change gives an empty list, not an error.
  EXPECT_THAT(list(older[0].id, 2), IsEmpty());
}

}  // namespace
}  // namespace mysql_queries
