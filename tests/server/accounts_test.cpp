#include <gmock/gmock.h>

#include <regex>

#include "lib/http_client/http_client.h"
#include "lib/time/time.h"
#include "tests/server/server_process.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/test_database.h"
#include "tests/testing/test_redis.h"
#include "tests/testing/token_signer.h"

using testing::HasSubstr;
using testing::Not;

namespace {

std::string found(const std::string& text, const std::string& pattern) {
  std::smatch match;
  return std::regex_search(text, match, std::regex(pattern)) ? match[1].str() : "";
}

// A browser, which keeps cookies, or an app, which keeps the session from the response and sends it as a header.
class Client {
 public:
  Client(std::string url, bool is_browser) : url_(std::move(url)), is_browser_(is_browser) {}

  std::string get(std::string_view path) { return ask("GET", path, ""); }
  std::string post(std::string_view path, std::string body) { return ask("POST", path, std::move(body)); }

  std::string session;  // signed by the server

 private:
  std::string ask(std::string method, std::string_view path, std::string body) {
    http::Headers headers{{"Content-Type", "application/json"}};
    if (!session.empty()) headers.add(is_browser_ ? "Cookie" : "session", (is_browser_ ? "session=" : "") + session);
    auto response = must(http::fetch({.method = std::move(method),
                                      .url = fmt::format("{}{}", url_, path),
                                      .headers = std::move(headers),
                                      .body = std::move(body)}));
    for (auto cookie : response.headers.all("Set-Cookie")) {
      EXPECT_THAT(cookie, HasSubstr("; Secure;"));
      if (is_browser_ && cookie.starts_with("session=")) session = cookie.substr(8, cookie.find(';') - 8);
    }
    auto signed_session = found(response.body, R"re("signed_session":"([^"]+)")re");
    if (!is_browser_ && !signed_session.empty()) session = signed_session;
    return response.body;
  }

  std::string url_;
  bool is_browser_;
};

}  // namespace

TEST(AccountLifecycle, LeadsFromSigningUpToLoggingOutAndLeavesNoSecretInTheLog) {
  const std::string success = R"({"success":true})";
  TestDatabase db;
  const TokenSigner google("key_1");
  StandIn mail, certs;
  mail.answer("POST", "/emails", {.body = R"({"id":"1"})"});
  certs.answer("GET", "/certs", {.body = google.key_set()});
  ServerProcess server({{"MYSQL_URL", db.url()},
                        {"REDIS_0_URL", test_redis_url()},  // not shared, because it counts anonymous requests
                        {"LOG_FILTER", "trace"},
                        {"COOKIE_SIGNING_SECRET", "key-of-cookies"},
                        {"COOKIE_SECURE", "no"},  // is neither "true" nor "false", so the default applies
                        {"RESEND_API_URL", mail.url()},
                        {"RESEND_API_KEY", "key-of-mails"},
                        {"GOOGLE_SIGN_IN_CERTS_URL", certs.url() + "/certs"},
                        {"GOOGLE_SIGN_IN_CLIENT_ID", "us"}});
  std::vector<std::string> secrets{"first-password", "second-password", "wrong-password", "key-of-cookies",
                                   "key-of-mails"};

  for (bool is_browser : {true, false}) {
    Client client(server.url(), is_browser);
    std::string name = is_browser ? "annabel" : "benjamin";
    auto log_in = [&](std::string_view password) {
      return client.post("/v1/login", fmt::format(R"({{"username_or_email":"{}","password":"{}"}})", name, password));
    };
    ASSERT_THAT(
        client.post("/v1/create_account",
                    fmt::format(R"({{"username":"{0}","password":"first-password",)"
                                R"("password_confirmation":"first-password","email_address":"{0}@example.com"}})",
                                name)),
        HasSubstr("signed_session"));
    EXPECT_THAT(client.get("/v1/session"), HasSubstr(R"("logged_in":true)"));

    EXPECT_EQ(client.post(fmt::format("/v1/user/{}/edit_profile", name), R"({"profile_markdown":"*hello*"})"), success);
    EXPECT_THAT(client.get(fmt::format("/v1/user/{}/profile", name)), HasSubstr("<em>hello</em>"));

    ASSERT_EQ(client.post("/v1/password_reset/request", fmt::format(R"({{"username_or_email":"{}"}})", name)), success);
    auto code = found(mail.requests().back().body, "token=([0-9a-z]{32})");
    secrets.push_back(code);
    EXPECT_THAT(
        client.post("/v1/password_reset/redeem", fmt::format(R"({{"reset_token":"{}","new_password":"second-password",)"
                                                             R"("new_password_validation":"second-password"}})",
                                                             code)),
        HasSubstr("signed_session"));
    EXPECT_THAT(log_in("wrong-password"), HasSubstr("InvalidCredentials"));
    EXPECT_THAT(log_in("first-password"), HasSubstr("InvalidCredentials"));
    EXPECT_THAT(log_in("second-password"), HasSubstr("signed_session"));

    auto ended = client.session;
    EXPECT_EQ(client.post("/v1/logout", ""), success);
    EXPECT_EQ(client.session, is_browser ? "" : ended);
    client.session = ended;
    EXPECT_THAT(client.get("/v1/session"), HasSubstr(R"("logged_in":false)"));
    EXPECT_THAT(client.post("/v1/user/edit_username", R"({"display_name":"other"})"), HasSubstr("401"));

    auto token = google.sign(fmt::format(
        R"({{"iss":"accounts.google.com","aud":"us","exp":{},"sub":"{}","email":"{}@example.com","email_verified":true,"hd":"example.com"}})",
        utc_now().time_since_epoch().count() + 60, name, name));
    secrets.push_back(token.substr(token.rfind('.') + 1));
    EXPECT_THAT(client.post("/v1/accounts/google_sso", fmt::format(R"({{"google_credential":"{}"}})", token)),
                HasSubstr(fmt::format(R"("maybe_user_display_name":"{}")", name)));
    EXPECT_THAT(client.get("/v1/session"), HasSubstr(R"("logged_in":true)"));
    for (const auto& session : {ended, client.session}) secrets.push_back(session.substr(session.rfind('.') + 1));
  }

  server.ask_to_stop();
  EXPECT_EQ(server.wait(), 0);
  auto log = server.log();
  EXPECT_THAT(log, HasSubstr("new user session created"));
  for (const auto& secret : secrets) EXPECT_THAT(log, Not(HasSubstr(secret)));
}
