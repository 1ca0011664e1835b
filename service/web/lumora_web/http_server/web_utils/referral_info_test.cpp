/*
 * Runs resolve_referral_info against a database with two users, of whom ann owns the code "fox",
 * and then against a pool that can't connect.
 */
#include "service/web/lumora_web/http_server/web_utils/referral_info.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

TEST(ReferralInfo, PrefersTheCodeToTheUserName) {
  TestDatabase db;
  auto ann = make_user(db, {.username = "ann"}), ben = make_user(db, {.username = "ben"});
  db.insert("user_referral_codes",
            {{"token", "urc_1"}, {"code", "Fox"}, {"code_lowercase", "fox"}, {"owner_user_token", ann}});
  std::string forty(40, 'x'), umlauts = "a";
  // 1 byte plus 20 times 2 bytes makes 41. Byte 32 would be the first half of an "ä", so the cut
  // text has 31 bytes: "a" and 15 umlauts.
  for (int i = 0; i < 20; ++i) umlauts += "ä";
  using Text = std::optional<std::string>;
  struct {
    Text code, username, partner;
    std::optional<UserToken> user;
    bool has_code;
  } cases[] = {
      {" FOX ", "ben", "FOX", ann, true},
      {"wolf", " Ben ", "Ben", ben, false},
      {" ", "nobody", "nobody", {}, false},
      {{}, forty, forty.substr(0, 32), {}, false},
      {{}, umlauts, umlauts.substr(0, 31), {}, false},
      {"wolf", " ", {}, {}, false},
      {{}, {}, {}, {}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.partner.value_or("none"));
    auto info = resolve_referral_info(db, c.code, c.username);
    EXPECT_EQ(info.maybe_referral_partner, c.partner);
    EXPECT_EQ(info.maybe_referral_user_token, c.user);
    EXPECT_EQ(info.maybe_referral_code_token.has_value(), c.has_code);
  }
  // Both lookups fail here, the one for the code first, so the partner is "ben" and not "fox".
  mysql::Pool gone({.url = "mysql://a:b@127.0.0.1:1/none"});
  EXPECT_EQ(resolve_referral_info(gone, "fox", "ben").maybe_referral_partner, "ben");
}
