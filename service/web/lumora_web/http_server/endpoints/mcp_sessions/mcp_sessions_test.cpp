#include <gmock/gmock.h>

#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::HasSubstr, testing::MatchesRegex, testing::Not, testing::StartsWith;

class McpSessionHandlersTest : public testing::Test {
 protected:
  // Returns the status and the body.
  std::string ask(std::string method, std::string path, const http::Headers& caller, std::string body = {}) {
    auto response = server.ask(std::move(method), "/v1/mcp/session/" + path, caller, std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  std::string refresh(const http::Headers& client, std::string_view token) {
    return ask("POST", "refresh", client, fmt::format(R"({{"private_refresh_token":"{}"}})", token));
  }
  std::string column(std::string_view expression) {
    return must(
        Transactor(server.db).fetch_one<std::string>(fmt::format("SELECT CONCAT({}) FROM mcp_sessions", expression)));
  }
  static std::string secret_in(std::string_view reply, std::string_view prefix) {
    return std::string(reply.substr(reply.find(prefix), 64));
  }

  TestServer server;
  UserToken ann = make_user(server.db);
  http::Headers browser = server.signed_in(ann);
};

const std::string success = R"(200 {"success":true})";

TEST_F(McpSessionHandlersTest, ClientKeepsItsSessionUntilItIsEnded) {
  auto opened =
      ask("POST", "create", browser, R"({"maybe_mcp_client_name":" painter ","maybe_mcp_client_vendor":" "})");
  ASSERT_THAT(opened, MatchesRegex(R"re(200 \{"success":true,"private_session_token":"mcp_session_[0-9a-z]{52}",)re"
                                   R"re("private_refresh_token":"mcp_refresh_[0-9a-z]{52}"\})re"));
  auto session = secret_in(opened, "mcp_session_"), first = secret_in(opened, "mcp_refresh_");
  http::Headers client{{"Authorization", "key " + session}};
  auto token = column("token");
  EXPECT_THAT(ask("GET", "list", browser),
              HasSubstr(fmt::format(R"("mcp_sessions":[{{"token":"{}","maybe_mcp_client_name":"painter",)"
                                    R"("maybe_mcp_client_version":null,"maybe_mcp_client_vendor":null,)",
                                    token)));
  EXPECT_THAT(ask("GET", "list", client), StartsWith("401"));

  auto refreshed = refresh(client, first);
  EXPECT_THAT(refreshed, StartsWith("200"));
  EXPECT_THAT(refresh(client, first), StartsWith("401"));
  auto second = secret_in(refreshed, "mcp_refresh_");
  EXPECT_THAT(refresh({}, second), StartsWith("401"));
  EXPECT_THAT(refresh({{"Authorization", second}}, second), StartsWith("401"));
  EXPECT_THAT(refresh({{"Authorization", session}}, second), StartsWith("200"));

  auto ben = server.signed_in(make_user(server.db));
  EXPECT_THAT(ask("GET", "list", ben), HasSubstr(R"("mcp_sessions":[])"));
  EXPECT_THAT(ask("POST", token + "/delete", ben), StartsWith("404"));
  for (const auto& [method, path] :
       {std::pair("POST", std::string("create")), {"GET", "list"}, {"POST", token + "/delete"}})
    EXPECT_THAT(ask(method, path, {}, "{}"), StartsWith("401")) << path;
  EXPECT_EQ(column("maybe_deleted_at IS NULL"), "1");
  EXPECT_EQ(ask("POST", "revoke", client), success);
  EXPECT_THAT(ask("POST", "revoke", client), StartsWith("401"));
  EXPECT_EQ(ask("POST", token + "/delete", browser), success);
  EXPECT_THAT(ask("GET", "list", browser), Not(HasSubstr(R"("maybe_deleted_at":null)")));
  EXPECT_THAT(ask("POST", "revoke", {}), StartsWith("401"));
}

TEST_F(McpSessionHandlersTest, UserEndsASessionForTheClient) {
  auto session = secret_in(ask("POST", "create", browser, "{}"), "mcp_session_");
  EXPECT_EQ(ask("POST", column("token") + "/delete", browser), success);
  EXPECT_THAT(ask("POST", "revoke", {{"Authorization", session}}), StartsWith("401"));
}

TEST_F(McpSessionHandlersTest, ASessionEndsWithTheKeyThatOpenedIt) {
  std::string key = "zentile_api_key", opened_by_browser = ask("POST", "create", browser, "{}");
  must(mysql_queries::insert_api_key(
      server.db, {.token = ApiKeyToken("api_key_1"), .api_key = key, .name = "robot", .owner_user_token = ann}));
  auto opened = ask("POST", "create", {{"Authorization", key}}, "{}");
  http::Headers client{{"Authorization", secret_in(opened, "mcp_session_")}};
  auto refreshed = refresh(client, secret_in(opened, "mcp_refresh_"));
  ASSERT_THAT(refreshed, StartsWith("200"));

  must(mysql_queries::delete_api_key(server.db, ApiKeyToken("api_key_1")));
  EXPECT_THAT(refresh(client, secret_in(refreshed, "mcp_refresh_")), StartsWith("401"));
  EXPECT_THAT(ask("POST", "revoke", client), StartsWith("401"));
  EXPECT_THAT(ask("GET", "list", browser),
              MatchesRegex(R"re(.*"maybe_deleted_at":"2.*"maybe_deleted_at":null\}\]\})re"));
  EXPECT_EQ(ask("POST", "revoke", {{"Authorization", secret_in(opened_by_browser, "mcp_session_")}}), success);
}

TEST_F(McpSessionHandlersTest, ClientFieldsHaveALimit) {
  auto open = [&](size_t name, size_t version, size_t vendor) {
    return ask("POST", "create", browser,
               fmt::format(R"([" {:x>{}}","{:x>{}}","{:x>{}}"])", "", name, "", version, "", vendor));
  };
  EXPECT_THAT(open(255, 255, 255), StartsWith("200"));
  EXPECT_THAT(open(256, 1, 256), HasSubstr("client name too long (max 255 chars)"));
  EXPECT_THAT(open(1, 256, 1), HasSubstr("client version too long (max 255 chars)"));
  EXPECT_THAT(open(1, 1, 256), HasSubstr("client vendor too long (max 255 chars)"));
}

}  // namespace
