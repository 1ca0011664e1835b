/*
 * Exercises creating, listing and deleting referral codes over HTTP, against a test server with
 * its own database. The fixture signs in two members, ann and ben, and its helpers flatten a
 * response to "status body", so that a test can match the start for the status and a substring for
 * the message. Expectations build on each other within a test: a code created or deleted early
 * decides what a later request may do.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::HasSubstr, testing::StartsWith;

class ReferralCodesTest : public testing::Test {
 protected:
  // The "referrals" flag is only a default. A test that passes its own maybe_feature_flags, as the
  // one with the outsider does, gets a user without it.
  UserToken member(Columns columns = {}) {
    return make_user(server.db, {.columns = with_defaults(std::move(columns), {{"maybe_feature_flags", "referrals"}})});
  }
  // Returns the status and the body.
  std::string ask(std::string method, std::string path, const http::Headers& caller, std::string body = {}) {
    auto response = server.ask(std::move(method), "/v1/user_referral_codes/" + path, caller, std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  std::string create(std::string_view code, const http::Headers& caller) {
    return ask("POST", "create", caller, fmt::format(R"({{"code":"{}"}})", code));
  }
  // The endpoint wants a token, so this looks up the newest row with that code. Deleted codes are
  // still found, which lets a test delete the same one twice.
  std::string remove(std::string_view code, const http::Headers& caller) {
    auto token = must(Transactor(server.db).fetch_one<std::string>(
        "SELECT token FROM user_referral_codes WHERE code = ? ORDER BY id DESC", code));
    return ask("DELETE", "code/" + token, caller);
  }
  TestServer server;
  // Must stay below `server`, because members are initialized in the order of their declaration
  // and both of these use it.
  http::Headers ann = server.signed_in(member()), ben = server.signed_in(member());
};

TEST_F(ReferralCodesTest, TextIsChecked) {
  constexpr auto characters = "Referral code may only contain letters, numbers, underscores, periods, and dashes";
  // The order counts: "SUMMER_PROMO.1" is refused because the entry above it took the same
  // lowercase form. Three entries succeed, which keeps ann below the limit of 5 codes.
  const std::pair<std::string, std::string> cases[] = {
      {"  ", "Referral code cannot be empty"},
      {std::string(33, 'a'), "Referral code must be 32 characters or fewer"},
      {"my code", characters},
      {"code!", characters},
      {" Summer_Promo.1 ", R"("code":"Summer_Promo.1","code_lowercase":"summer_promo.1"})"},
      {"SUMMER_PROMO.1", "This referral code is already in use"},
      {"CAFÉ-٣", R"("code_lowercase":"café-٣")"},
      {std::string(32, 'a'), R"("success":true)"},
  };
  for (const auto& [code, answer] : cases) EXPECT_THAT(create(code, ann), HasSubstr(answer)) << code;
}

TEST_F(ReferralCodesTest, DeletedOnesCanBeReused) {
  for (auto code : {"one", "two", "three", "four", "five"}) EXPECT_THAT(create(code, ann), StartsWith("200"));
  EXPECT_THAT(create("six", ann), HasSubstr("You can have at most 5 active referral codes. Delete one first."));
  // Someone else's code and an already deleted one get the same 401.
  EXPECT_THAT(remove("one", ben), StartsWith("401"));
  EXPECT_EQ(remove("one", ann), R"(200 {"success":true})");
  EXPECT_THAT(remove("one", ann), StartsWith("401"));
  EXPECT_THAT(create("six", ann), StartsWith("200"));
  // Ben can take "ONE" only because ann's "one" is gone, as case doesn't make a code different.
  EXPECT_THAT(create("ONE", ben), StartsWith("200"));
  EXPECT_THAT(ask("GET", "list", ben), HasSubstr(R"("code":"ONE","code_lowercase":"one","created_at":")"));
}

TEST_F(ReferralCodesTest, AreForMembersOfTheProgram) {
  auto outsider = server.signed_in(member({{"maybe_feature_flags", "studio"}}));
  EXPECT_THAT(create("code", outsider), StartsWith("401"));
  // Listing needs a login but not the flag, so an outsider gets an empty list and not a 401.
  EXPECT_EQ(ask("GET", "list", outsider), R"(200 {"success":true,"referral_codes":[]})");
  for (const auto& caller : {server.signed_in(member({{"is_banned", true}})), http::Headers{},
                             http::Headers{{"Cookie", "session=forged"}}}) {
    EXPECT_THAT(create("code", caller), StartsWith("401"));
    EXPECT_THAT(ask("GET", "list", caller), StartsWith("401"));
    EXPECT_THAT(ask("DELETE", "code/any", caller), StartsWith("401"));
  }
}

}  // namespace
