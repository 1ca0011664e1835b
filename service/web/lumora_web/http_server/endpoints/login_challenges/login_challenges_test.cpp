/*
 * Plays both sides of a login challenge against a test server and its database. The fixture's
 * create() stores the secrets of the newest challenge, and poll(), review() and decide() send them
 * as the device or as the browser. Time is never waited for: SQL statements move expires_at
 * instead. The tests compare the answers with what the rows of the challenge and of the sessions
 * say, because the two differ on purpose in some cases.
 */
#include <gmock/gmock.h>

#include <boost/json.hpp>
#include <thread>

#include "lib/time/time.h"
#include "service/web/lumora_web/testing/test_server.h"

namespace {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::MatchesRegex, testing::StartsWith;

// The form is that of told(): the status code, a space and the exact body. None of these has
// maybe_signed_session, because an empty one is left out.
const std::string pending = R"(200 {"success":true,"status":"pending","maybe_failure_type":null})",
                  approved = R"(200 {"success":true,"status":"approved","maybe_failure_type":null})",
                  declined = R"(200 {"success":true,"status":"failed","maybe_failure_type":"user_declined"})",
                  expired = R"(200 {"success":true,"status":"failed","maybe_failure_type":"expired"})";

class LoginChallengesTest : public testing::Test {
 protected:
  // Every request goes through here, so the two headers are checked on refusals too.
  http::Response ask(const std::string& step, http::Headers headers, std::string body) {
    auto response = server.ask("POST", "/v1/login_challenges/" + step, std::move(headers), std::move(body));
    EXPECT_EQ(response.headers.get("Cache-Control"), "no-store");
    EXPECT_EQ(response.headers.get("Referrer-Policy"), "no-referrer");
    return response;
  }
  static std::string told(const http::Response& response) {
    return fmt::format("{} {}", response.status, response.body);
  }

  // Returns an address in a new network, because all tests share the server's count of calls, which is kept per
  // network.
  static std::string new_address() {
    // Static, so that the number goes on from test to test. It is written in hexadecimal into the
    // fourth group: the tenth address is 2001:db8:0:a::1.
    static int clients = 0;
    return fmt::format("2001:db8:0:{:x}::1", ++clients);
  }

  // ---- The device's side ----
  void create() {
    auto created = boost::json::parse(ask("create", device, "{}").body).as_object();
    auto text = [&](std::string_view key) { return std::string(created.at(key).as_string()); };
    device_token = text("device_token"), confirmation_code = text("confirmation_code"), expires_at = text("expires_at");
    constexpr std::string_view page = "https://app.lumora.example/login/desktop#approval_token=";
    ASSERT_THAT(text("verification_url"), StartsWith(std::string(page)));
    // What follows the fixed start of the URL is the secret. The device never gets it as a
    // separate field.
    approval_token = text("verification_url").substr(page.size());
    EXPECT_EQ(created.at("poll_interval_seconds").as_int64(), 5);
  }
  http::Response poll() { return ask("poll", device, fmt::format(R"({{"device_token":"{}"}})", device_token)); }

  // ---- The browser's side ----
  http::Headers browser(const UserSessionToken& session) {
    // Each browser gets its own address, so that its calls don't use up the limit of another one.
    auto headers = server.session_cookie(session);
    headers.add("X-Forwarded-For", new_address());
    headers.add("Origin", "https://app.lumora.example");
    return headers;
  }
  std::string review(const http::Headers& caller) {
    return told(ask("review", caller, fmt::format(R"({{"approval_token":"{}"}})", approval_token)));
  }
  std::string decide(bool approve, const http::Headers& caller) {
    return told(
        ask("decide", caller, fmt::format(R"({{"approval_token":"{}","approve":{}}})", approval_token, approve)));
  }

  void change(std::string_view statement) { must(Transactor(server.db).execute(statement)); }
  // A challenge whose expires_at equals the current time already counts as expired.
  void run_out() { change("UPDATE user_login_challenges SET expires_at = NOW()"); }
  // CONCAT_WS skips NULL, so a pending row gives just "pending". A row that failed with its
  // failure time set to expires_at gives "failed expired in time".
  std::string row() {
    return must(Transactor(server.db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ', status, maybe_failure_type, IF(maybe_failed_at = expires_at, 'in time', NULL))
        FROM user_login_challenges
        ORDER BY id DESC
        LIMIT 1)"));
  }
  // The last value is 1 if the session lasts exactly one year from its creation.
  std::vector<std::string> device_sessions() {
    return must(Transactor(server.db).fetch_all<std::string>(R"(
        SELECT CONCAT_WS(' ', user_token, ip_address_creation, expires_at = created_at + INTERVAL 1 YEAR)
        FROM user_sessions
        WHERE maybe_creation_type = 'device_approval')"));
  }

  // The members are initialized in this order, and later ones use earlier ones. The domain must be
  // set before the server handles requests, and user needs both server and ann.
  SetEnvironment domain{"FRONT_END_DOMAIN", "lumora.example"};
  TestServer server;
  const std::string ip_address = new_address();
  const http::Headers device{{"Host", "api.lumora.example"}, {"X-Forwarded-For", ip_address}};
  UserToken ann = make_user(server.db, {.username = "ann"});
  const http::Headers user = browser(make_session(server.db, ann));
  std::string device_token, approval_token, confirmation_code, expires_at;
};

TEST_F(LoginChallengesTest, UserSignsInADeviceFromTheBrowser) {
  create();
  // Keeps the secret of a first challenge, to show below that approving the second one leaves it
  // pending.
  const auto other_device = device_token;
  create();
  EXPECT_THAT(confirmation_code, MatchesRegex("[B-DF-HJ-NP-TV-XZ]{8}"));
  EXPECT_EQ(told(poll()), pending);
  EXPECT_EQ(review(user), fmt::format(R"(200 {{"success":true,"status":"pending","maybe_failure_type":null,)"
                                      R"("confirmation_code":"{}","requesting_ip":"{}","expires_at":"{}",)"
                                      R"("username":"ann"}})",
                                      confirmation_code, ip_address, expires_at));
  EXPECT_EQ(decide(true, user), approved);
  // The second decision contradicts the first and must not change it.
  EXPECT_EQ(decide(false, user), approved);
  EXPECT_EQ(told(ask("poll", device, fmt::format(R"({{"device_token":"{}"}})", other_device))), pending);

  http::Response first, second;
  // Two polls race for the approved challenge. Equal bodies and a single row in device_sessions()
  // show that just one session was created.
  std::thread other([&] { second = poll(); });
  first = poll();
  other.join();
  EXPECT_EQ(second.body, first.body);
  ASSERT_THAT(told(first), StartsWith(R"(200 {"success":true,"status":"redeemed","maybe_failure_type":null,)"
                                      R"("maybe_signed_session":")"));
  EXPECT_THAT(device_sessions(), ElementsAre(fmt::format("{} {} 1", ann, ip_address)));
  // The cookie's value must also appear in the body, for devices that don't keep cookies. The
  // request below then proves that the cookie signs in the user who approved.
  auto set_cookie = first.headers.get("Set-Cookie").value();
  std::string cookie(set_cookie.substr(0, set_cookie.find(';')));
  EXPECT_THAT(first.body, HasSubstr(cookie.substr(std::string_view("session=").size())));
  http::Request as_device;
  as_device.headers = {{"Cookie", cookie}};
  EXPECT_EQ(must(server.state->session_checker.maybe_get_user_session(as_device)).value().user_token, ann);

  EXPECT_EQ(poll().body, first.body);
  EXPECT_EQ(device_sessions().size(), 1);
  EXPECT_THAT(review(user), HasSubstr(R"("status":"redeemed")"));
  // A deleted session is not replaced, although the challenge is still valid.
  change("UPDATE user_sessions SET deleted_at = NOW() WHERE maybe_creation_type = 'device_approval'");
  EXPECT_EQ(poll().status, 401);
  run_out();
  EXPECT_EQ(told(poll()), expired);
  // The answer says expired, but the row keeps the fact that the challenge was redeemed in time.
  EXPECT_EQ(row(), "redeemed");
}

TEST_F(LoginChallengesTest, DecliningIsFinal) {
  create();
  // The first round declines. The second tries to approve and gets the same answer.
  for (bool approve : {false, true}) EXPECT_EQ(decide(approve, user), declined);
  EXPECT_EQ(told(poll()), declined);
  // A decline is still reported as such after the time has run out.
  run_out();
  EXPECT_EQ(told(poll()), declined);
  EXPECT_THAT(device_sessions(), IsEmpty());
}

TEST_F(LoginChallengesTest, FailsWhenItExpires) {
  create();
  run_out();
  EXPECT_EQ(decide(true, user), expired);
  EXPECT_EQ(row(), "failed expired in time");

  // Makes the same challenge pending again with a minute left, to cover the other case: it is
  // approved in time but runs out before the device polls.
  change(
      "UPDATE user_login_challenges SET expires_at = NOW() + INTERVAL 1 MINUTE, status = 'pending', "
      "maybe_failure_type = NULL, maybe_failed_at = NULL");
  EXPECT_EQ(decide(true, user), approved);
  run_out();
  EXPECT_EQ(told(poll()), expired);
  EXPECT_EQ(row(), "failed expired in time");
  EXPECT_THAT(device_sessions(), IsEmpty());
}

TEST_F(LoginChallengesTest, OnlyTheUserDecides) {
  create();
  auto past = utc_now() - std::chrono::seconds(1);
  auto banned = make_user(server.db, {.columns = {{"is_banned", true}}});
  auto elsewhere = user;
  elsewhere.set("Origin", "https://evil.example");
  // In order: a foreign origin, no cookie, a forged cookie, an impersonated session, an expired
  // session and a banned user. Only the origin gives 403, because it is checked before the
  // session.
  const std::pair<http::Headers, const char*> refused[] = {
      {elsewhere, "403"},
      {{{"Origin", "https://app.lumora.example"}, {"X-Forwarded-For", ip_address}}, "401"},
      {{{"Origin", "https://app.lumora.example"}, {"Cookie", "session=forged"}, {"X-Forwarded-For", ip_address}},
       "401"},
      {browser(make_session(server.db, ann, {{"maybe_impersonation_user_token", "user_mod"}})), "401"},
      {browser(make_session(server.db, ann, {{"expires_at", past}})), "401"},
      {browser(make_session(server.db, banned)), "401"},
  };
  for (const auto& [caller, status] : refused) {
    EXPECT_THAT(review(caller), StartsWith(status));
    EXPECT_THAT(decide(true, caller), StartsWith(status));
  }
  // The device's secret is well formed but belongs to no approval, so the device can't approve
  // itself.
  auto right_token = std::exchange(approval_token, device_token);
  EXPECT_THAT(decide(true, user), StartsWith("401"));
  EXPECT_EQ(row(), "pending");

  approval_token = right_token;
  EXPECT_EQ(decide(true, user), approved);
  // The ban comes between approval and poll. The refused poll must leave the row as it was,
  // without a session.
  change("UPDATE users SET is_banned = TRUE");
  EXPECT_EQ(poll().status, 401);
  EXPECT_EQ(row(), "approved");
}

TEST_F(LoginChallengesTest, RequestsAreLimitedInSizeAndNumber) {
  // The text around the filler takes 8 characters, so a size of 1024 needs 1016 times "x".
  auto body_of = [](size_t size) { return fmt::format(R"({{"a":"{:x>{}}"}})", "", size - 8); };
  // The first two requests fail before they reach the limiter and don't count. The next one is
  // call 1, the loop makes calls 2 to 10, and the one after it is refused.
  EXPECT_EQ(ask("create", device, body_of(1025)).status, 413);
  EXPECT_EQ(ask("create", device, "[1]").status, 400);
  EXPECT_EQ(ask("create", device, body_of(1024)).status, 200);
  for (int call = 2; call <= 10; ++call) EXPECT_EQ(ask("create", device, "[]").status, 200);
  EXPECT_EQ(ask("create", device, "[]").status, 429);
  // The first token has the wrong form. The second has the right form but matches no challenge.
  // Both get 401, and not 429, because polls are counted separately.
  for (const auto& token : {std::string("short"), std::string(43, 'A')}) {
    device_token = token;
    EXPECT_EQ(poll().status, 401);
  }
}

}  // namespace
