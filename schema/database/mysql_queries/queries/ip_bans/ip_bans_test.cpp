#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::UnorderedElementsAre;

TEST(IpBans, ActiveOnesAreListedWithTheNamesOfTheirUsers) {
  TestDatabase db;
  const UserToken moderator("user_mod"), gone("user_gone");
  db.insert("users", {{"token", moderator}, {"username", "mod"}, {"display_name", "Mod"}});
  db.insert("users", {{"token", "user_ann"}, {"username", "ann"}});
  must(upsert_ip_ban(db, {"10.0.0.1", "user_ann", moderator, "spam"}));
  must(upsert_ip_ban(db, {"10.0.0.2", gone.text, moderator, "spam"}));
  must(upsert_ip_ban(db, {"10.0.0.3", std::nullopt, gone, "nobody answers for this one"}));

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

  must(upsert_ip_ban(db, {"10.0.0.1", std::nullopt, moderator, "again"}));
  EXPECT_THAT(names(), UnorderedElementsAre(std::pair("10.0.0.1", std::nullopt), std::pair("10.0.0.2", std::nullopt)));
}

}  // namespace
}  // namespace mysql_queries
