/*
 * Exercises the endpoints for API keys as their owner, as another user, as a program with a key
 * and as a visitor. The fixture sends each request with the headers in caller, so a test changes
 * its identity by assigning to that member. The first test follows one key from creation to
 * deletion and depends on its order, while the others check the length limits and the paging.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::HasSubstr, testing::MatchesRegex, testing::Not, testing::StartsWith;

class ApiKeysTest : public testing::Test {
 protected:
  // Returns the status and the body.
  std::string ask(std::string method, std::string path, std::string body = {}) {
    auto response = server.ask(std::move(method), "/v1/api_keys/" + path, caller, std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  // Doubled braces are literal ones for fmt. The texts go into the JSON without escaping, so they
  // must not contain quotes or backslashes. A description that is not given is sent as an empty
  // text and not left out.
  std::string create(std::string_view name, std::string_view description = "") {
    return ask("POST", "create", fmt::format(R"({{"name":"{}","maybe_description":"{}"}})", name, description));
  }
  // Reads from the whole table, so it is meant for tests that have created a single key. CONCAT
  // turns conditions into text, "1" for true and "0" for false.
  std::string column(std::string_view expression) {
    return must(
        Transactor(server.db).fetch_one<std::string>(fmt::format("SELECT CONCAT({}) FROM api_keys", expression)));
  }

  TestServer server;
  UserToken ann = make_user(server.db), ben = make_user(server.db);
  http::Headers caller = server.signed_in(ann);
};

const std::string success = R"(200 {"success":true})", not_found = R"(404 {"success":false,"error_code":404,)"
                                                                   R"("error_code_str":"Not Found"})";

TEST_F(ApiKeysTest, LiveUntilTheirOwnerDeletesThem) {
  auto created = create("  robot ", " paints ");
  ASSERT_THAT(created, MatchesRegex(R"re(200 \{"success":true,"api_key_token":"api_key_[0-9a-z]{24}",)re"
                                    R"re("api_key":"zentile_api_[0-9a-z]{40}"\})re"));
  // The length is that of the prefix "zentile_api_" plus the random part, 12 + 40 = 52.
  auto key = created.substr(created.find("zentile_api_"), 52);
  auto token = column("token");
  // The truncated key has 20 characters, the 12 of the prefix and the first 8 of the random part.
  auto shown = fmt::format(R"("token":"{}","truncated_api_key":"{}","name":"robot","maybe_description":"paints",)"
                           R"("owner_user_token":"{}","ip_address_creation":"",)",
                           token, key.substr(0, 20), ann);
  EXPECT_THAT(ask("GET", token), HasSubstr(R"("api_key":{)" + shown));
  EXPECT_THAT(ask("GET", "list"), HasSubstr(R"("api_keys":[{)" + shown));
  // The full key must not appear in these columns, so reading the table does not yield a key that
  // works.
  EXPECT_EQ(column("CONCAT(token, api_key, api_key_prefix) LIKE '%" + key + "%'"), "0");

  // The key works for the endpoints for programs, but not for those that manage keys.
  auto owner = caller;
  caller = {{"Authorization", "Bearer " + key}};
  EXPECT_EQ(server.ask("GET", "/v1/mcp/session/list", caller).status, 200);
  // A valid key gets the same 401 here as no credentials at all.
  for (const auto& who : {caller, http::Headers()}) {
    caller = who;
    for (const auto& [method, path] :
         {std::pair("POST", std::string("create")), {"GET", "list"}, {"GET", token}, {"PUT", token}, {"DELETE", token}})
      EXPECT_THAT(ask(method, path, R"({"name":"another"})"), StartsWith("401")) << method << path;
  }

  caller = server.signed_in(ben);
  // Ben gets the reply for an unknown key, whatever he tries with Ann's.
  for (auto method : {"GET", "PUT", "DELETE"}) EXPECT_EQ(ask(method, token, "{}"), not_found);
  EXPECT_THAT(ask("GET", "list"), HasSubstr(R"("api_keys":[])"));
  // An accepted PUT with "{}" would have cleared the description, so "paints" shows that Ben's had
  // no effect.
  EXPECT_EQ(column("maybe_description"), "paints");

  caller = owner;
  EXPECT_EQ(ask("PUT", token, R"({"maybe_description":" kept "})"), success);
  EXPECT_EQ(column("maybe_description"), " kept ");
  EXPECT_EQ(ask("PUT", token, "{}"), success);
  EXPECT_EQ(column("maybe_description IS NULL"), "1");

  EXPECT_EQ(ask("DELETE", token), success);
  EXPECT_EQ(ask("DELETE", token), success);
  EXPECT_EQ(ask("PUT", token, "{}"), not_found);
  // The owner can still look at the deleted key, which now has a time of deletion.
  EXPECT_THAT(ask("GET", token), Not(HasSubstr(R"("maybe_deleted_at":null)")));
  EXPECT_EQ(server.ask("GET", "/v1/mcp/session/list", {{"Authorization", "Bearer " + key}}).status, 401);
}

TEST_F(ApiKeysTest, TextsAreMeasuredInCharacters) {
  // "ä" takes two bytes in UTF-8, so a limit measured in bytes would already refuse the first long
  // name below.
  auto umlauts = [](size_t count) {
    std::string text;
    while (count--) text += "ä";
    return text;
  };
  auto success = HasSubstr(R"("success":true)");
  EXPECT_THAT(create(" "), HasSubstr("name is empty"));
  // The trailing spaces don't count, because creation trims both texts before measuring them.
  EXPECT_THAT(create(umlauts(255) + " ", umlauts(512) + " "), success);
  EXPECT_THAT(create(umlauts(256)), HasSubstr("name too long (max 255 chars)"));
  EXPECT_THAT(create("robot", umlauts(513)), HasSubstr("description too long (max 512 chars)"));
  // An update does not trim, so 512 characters and a space make 513 and are refused.
  EXPECT_THAT(ask("PUT", column("token"), fmt::format(R"({{"maybe_description":"{} "}})", umlauts(512))),
              HasSubstr("description too long (max 512 chars)"));
}

TEST_F(ApiKeysTest, ComeInPagesNewestFirst) {
  // One row more than the largest page, so that the cap of 1000 shows. The tokens are row numbers,
  // which makes the order easy to check.
  server.db.insert_many("api_keys", 1001,
                        {{"owner_user_token", "'" + ann.text + "'"}, {"token", "seq"}, {"api_key", "seq"}});
  struct {
    const char* query;
    // newest is the token of the first key in the list, or 0 if the list must be empty. The
    // parameter page=7 has no effect, as the list still begins with 1001, and an offset of 1000
    // leaves only the oldest key.
    int count, newest;
  } cases[] = {{"", 100, 1001}, {"?limit=5000&page=7", 1000, 1001}, {"?limit=2&offset=1000", 1, 1}, {"?limit=0", 0, 0}};
  for (const auto& c : cases) {
    auto list = ask("GET", std::string("list") + c.query);
    int count = 0;
    // Moving one character past each match keeps find from returning the same one forever.
    for (size_t at = 0; (at = list.find(R"("token":)", at)) != list.npos; ++at) ++count;
    EXPECT_EQ(count, c.count) << c.query;
    EXPECT_THAT(list, HasSubstr(c.newest ? fmt::format(R"([{{"token":"{}")", c.newest) : "[]"));
  }
  EXPECT_THAT(ask("GET", "list?limit=-1"), HasSubstr("400"));
}

}  // namespace
