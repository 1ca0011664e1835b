/*
 * Runs the functions for IP bans against a test database. The first test follows what is listed
 * while a ban is set, lifted and set again. The second checks which moderator a ban shows, and
 * that setting it again clears its expiry.
 */
#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::UnorderedElementsAre;

TEST(IpBans, ActiveOnesAreListedWithTheNamesOfTheirUsers) {
  TestDatabase db;
  const UserToken moderator("user_mod"), gone("user_gone");
  db.insert("users", {{"token", moderator}, {"username", "mod"}, {"display_name", "Mod"}});
  db.insert("users", {{"token", "user_ann"}, {"username", "ann"}});
  must(upsert_ip_ban(db, {"10.0.0.1", "user_ann", moderator, "spam"}));
  // This target has no row in users, so the ban must be listed without a name.
  must(upsert_ip_ban(db, {"10.0.0.2", gone.text, moderator, "spam"}));
  // Here the moderator has no row, so the ban must not be listed.
  must(upsert_ip_ban(db, {"10.0.0.3", std::nullopt, gone, "nobody answers for this one"}));

  // Reduces the list to addresses and names of targets. It reads the table anew on each call, so
  // it can be used after each change.
  auto names = [&] {
    std::vector<std::pair<std::string, std::optional<std::string>>> names;
    for (auto& ban : must(list_ip_bans(db))) {
      EXPECT_EQ(ban.mod_display_name, "Mod");
      names.emplace_back(ban.ip_address, ban.maybe_target_username);
    }
    return names;
  };
  EXPECT_THAT(names(), UnorderedElementsAre(std::pair("10.0.0.1", "ann"), std::pair("10.0.0.2", std::nullopt)));

  must(toggle_ip_ban(db, "10.0.0.1", moderator, true));
  EXPECT_THAT(names(), UnorderedElementsAre(std::pair("10.0.0.2", std::nullopt)));
  EXPECT_EQ(must(get_ip_ban(db, "10.0.0.1"))->mod_notes, "spam");

  // The new ban names no target, so the old one, ann, must be gone as well.
  must(upsert_ip_ban(db, {"10.0.0.1", std::nullopt, moderator, "again"}));
  EXPECT_THAT(names(), UnorderedElementsAre(std::pair("10.0.0.1", std::nullopt), std::pair("10.0.0.2", std::nullopt)));
}

TEST(IpBans, BanShowsTheModeratorWhoChangedItLast) {
  TestDatabase db;
  for (auto name : {"mod", "chief"}) make_user(db, {.username = name});
  must(upsert_ip_ban(db, {"10.0.0.1", std::nullopt, UserToken("user_mod"), "spam"}));
  // Sets an expiry by hand, because the functions for bans can only clear it.
  must(Transactor(db).execute("UPDATE ip_address_bans SET expires_at = NOW()"));
  must(toggle_ip_ban(db, "10.0.0.1", UserToken("user_chief"), true));
  must(toggle_ip_ban(db, "10.0.0.1", UserToken("user_chief"), false));
  EXPECT_EQ(must(list_ip_bans(db)).at(0).mod_username, "chief");

  // This replaces the chief with the first moderator again, and must reset the expiry.
  must(upsert_ip_ban(db, {"10.0.0.1", std::nullopt, UserToken("user_mod"), "spam"}));
  EXPECT_EQ(must(get_ip_ban(db, "10.0.0.1"))->mod_username, "mod");
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT expires_at IS NULL FROM ip_address_bans")), 1);

  // If there is no ban, none is created, and that is not an error.
  must(toggle_ip_ban(db, "10.0.0.2", UserToken("user_mod"), false));
  EXPECT_FALSE(must(get_ip_ban(db, "10.0.0.2")));
}

}  // namespace
}  // namespace mysql_queries
