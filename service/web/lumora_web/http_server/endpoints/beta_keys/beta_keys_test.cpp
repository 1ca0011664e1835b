#include <gmock/gmock.h>

#include <thread>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::MatchesRegex, testing::StartsWith,
    testing::UnorderedElementsAre;

class BetaKeyHandlersTest : public testing::Test {
 protected:
  // Returns the status and the body.
  std::string ask(std::string method, std::string path, const http::Headers& caller, std::string body = {}) {
    auto response = server.ask(std::move(method), "/v1/beta_keys/" + path, caller, std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  std::string redeem(std::string_view key, const http::Headers& caller) {
    return ask("POST", "redeem", caller, fmt::format(R"({{"beta_key":"{}"}})", key));
  }
  // Returns the values of the listed keys, which have one character each.
  std::vector<std::string> listed(const std::string& query, const http::Headers& caller) {
    auto list = ask("GET", "list" + query, caller);
    std::vector<std::string> keys;
    for (size_t at = 0; (at = list.find(R"("key_value":")", at)) != list.npos;)
      keys.push_back(list.substr(at += 13, 1));
    return keys;
  }
  void add_key(const char* value, Columns columns = {}) {
    server.db.insert("beta_keys", with_defaults(std::move(columns), {{"key_value", value},
                                                                     {"token", "beta_key_" + std::string(value)},
                                                                     {"product", "studio"},
                                                                     {"creator_user_token", mod}}));
  }
  template <class T = std::string>
  std::vector<T> rows(std::string_view select) {
    return must(Transactor(server.db).fetch_all<T>(select));
  }

  SetEnvironment long_window{"LIMITER_LOGGED_OUT_WINDOW_SECONDS", "3600"};
  TestServer server;
  UserToken mod = make_user(server.db, {.username = "mod", .role = "mod"}),
            ann = make_user(server.db, {.username = "ann", .columns = {{"maybe_feature_flags", "explore_media"}}});
  http::Headers staff = server.signed_in(mod), user = server.signed_in(ann);
};

TEST_F(BetaKeyHandlersTest, StaffCreateKeysInBatches) {
  auto create = [&](int count, std::string_view referrer, const http::Headers& caller) {
    return ask("POST", "create", caller,
               fmt::format(R"({{"uuid_idempotency_token":"","maybe_referrer_username":"{}","maybe_note":" *new* ",)"
                           R"("number_of_keys":{}}})",
                           referrer, count));
  };
  EXPECT_THAT(create(1, "ann", user), StartsWith("401"));
  EXPECT_THAT(create(1, "nobody", staff), HasSubstr("referrer user not found"));
  EXPECT_EQ(create(0, "ann", staff), R"(200 {"success":true,"beta_keys":[]})");
  auto created = create(2, "ANN", staff);
  ASSERT_THAT(created, MatchesRegex(R"re(200 \{"success":true,"beta_keys":\["[0-9a-z]{8}","[0-9a-z]{8}"\]\})re"));
  EXPECT_THAT(
      rows("SELECT CONCAT_WS('|', key_value, product, creator_user_token, maybe_referrer_user_token, maybe_notes)"
           " FROM beta_keys ORDER BY id"),
      ElementsAre(fmt::format("{}|studio|{}|{}| *new* ", created.substr(34, 8), mod, ann),
                  fmt::format("{}|studio|{}|{}| *new* ", created.substr(45, 8), mod, ann)));
  EXPECT_THAT(create(500, "ann", staff), StartsWith("200"));
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM beta_keys"), std::vector{102});
}

TEST_F(BetaKeyHandlersTest, UsersSeeTheKeysThatTheyMayPassOn) {
  add_key("a", {{"maybe_referrer_user_token", ann}});
  add_key("b", {{"maybe_referrer_user_token", ann}, {"maybe_redeemed_at", "2026-01-01"}});
  add_key("c", {{"maybe_redeemer_user_token", ann}, {"maybe_redeemed_at", "2026-01-01"}});
  EXPECT_THAT(listed("?maybe_referrer_username=nobody", user), ElementsAre("b", "a"));
  EXPECT_THAT(listed("", staff), ElementsAre("c", "b", "a"));
  EXPECT_THAT(listed("?maybe_referrer_username=Ann&sort_ascending=true", staff), ElementsAre("a", "b"));
  EXPECT_THAT(listed("?only_list_remaining=true", staff), ElementsAre("a"));
  EXPECT_THAT(listed("?only_list_remaining=true&filter=redeemed", staff), ElementsAre("c", "b"));
  EXPECT_THAT(ask("GET", "list?page_size=2&page_index=1", staff),
              HasSubstr(R"("pagination":{"current":1,"total_page_count":1})"));
  for (auto query : {"?page_size=0", "?filter=some", "?filter=all&filter=all", "?maybe_referrer_username=nobody"})
    EXPECT_THAT(ask("GET", std::string("list") + query, staff), StartsWith("400")) << query;
}

TEST_F(BetaKeyHandlersTest, StaffEditNotesAndDistributedFlags) {
  add_key("a");
  auto edit = [&](const char* what, const char* body, const http::Headers& caller) {
    return ask("POST", std::string("beta_key_a/") + what, caller, body).substr(0, 3);
  };
  EXPECT_EQ(edit("note", R"({"note":"no"})", user), "401");
  EXPECT_EQ(edit("distributed", R"({"is_distributed":true})", user), "401");
  EXPECT_EQ(edit("note", R"({"note":" for **ben** "})", staff), "200");
  EXPECT_EQ(edit("distributed", R"({"is_distributed":true})", staff), "200");
  EXPECT_THAT(
      ask("GET", "list", staff),
      AllOf(HasSubstr(R"("creator":{"user_token":")" + mod.text), HasSubstr(R"("maybe_referrer":null)"),
            HasSubstr(R"("is_distributed":true,"maybe_note":"for **ben**","maybe_note_html":"<p>for <strong>)")));
  EXPECT_EQ(edit("note", R"({"note":" "})", staff), "200");
  EXPECT_THAT(ask("GET", "list", staff), HasSubstr(R"("maybe_note":null,"maybe_note_html":null)"));
}

TEST_F(BetaKeyHandlersTest, KeyOpensTheStudioForOneUser) {
  add_key("a");
  auto ben = server.signed_in(make_user(server.db, {.username = "ben"}));
  ben.add("X-Forwarded-For", "10.0.0.2");                                // each address has only a few attempts
  EXPECT_EQ(server.ask("GET", "/v1/beta_keys/list", user).status, 200);  // the session is cached from here on
  // Meanwhile, staff change the user's flags.
  must(Transactor(server.db).execute("UPDATE users SET maybe_feature_flags = 'hh,studio' WHERE username = 'ann'"));

  EXPECT_THAT(redeem("a", {}), StartsWith("401"));
  EXPECT_THAT(redeem("A", user), StartsWith("404"));
  std::string outcomes[2];
  std::thread other([&] { outcomes[1] = redeem("a", user); });
  outcomes[0] = redeem("a", user);
  other.join();
  EXPECT_THAT(outcomes, UnorderedElementsAre(R"(200 {"success":true})", HasSubstr("beta key already redeemed")));
  EXPECT_THAT(redeem("a", ben), HasSubstr("beta key already redeemed"));
  EXPECT_THAT(redeem("b", user), StartsWith("429")) << "keys could be guessed";
  EXPECT_THAT(rows("SELECT CONCAT_WS(' ', username, maybe_feature_flags) FROM users WHERE can_access_studio"),
              ElementsAre("ann studio,video_style_transfer,hh"));
  EXPECT_EQ(rows("SELECT maybe_redeemer_user_token FROM beta_keys WHERE maybe_redeemed_at IS NOT NULL"),
            std::vector{ann.text});
  http::Request request;
  request.headers = user;
  EXPECT_TRUE(must(server.state->session_checker.maybe_get_user_session(request))->can_access_studio);
}

}  // namespace
