// When the owner of an address takes over an account that someone else created with it, nothing of that person may give
// access any longer.
#include <gmock/gmock.h>

#include <thread>

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/passwords/bcrypt.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"
#include "service/web/lumora_web/http_server/endpoints/login_challenges/security.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/lock_waits.h"

namespace {

using testing::StartsWith;

class AccountTakeoverTest : public testing::Test {
 protected:
  // Returns the status and the body.
  std::string post(std::string path, std::string body, http::Headers headers) {
    auto response = server.ask("POST", std::move(path), std::move(headers), std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  // Writes a reset row straight to the database and redeems it over HTTP, so no mail is involved.
  // The row carries the password_version that the user has at the time of the call, which lets a
  // test call this repeatedly for one user. The counter is static, so each call gets a code of its
  // own: code_1, code_2 and so on. The headers in browser decide whose session, if any, comes
  // along with the redemption.
  std::string redeem_code(const UserToken& user, const http::Headers& browser = {}) {
    static int last = 0;
    auto code = fmt::format("code_{}", ++last);
    auto version =
        must(Transactor(server.db).fetch_one<uint32_t>("SELECT password_version FROM users WHERE token = ?", user));
    must(mysql_queries::create_password_reset(server.db, user, code, version, "10.0.0.1"));
    return post(
        "/v1/password_reset/redeem",
        fmt::format(R"({{"reset_token":"{}","new_password":"secret","new_password_validation":"secret"}})", code),
        browser);
  }
  // Returns the numbers of the user's sessions, API keys, MCP sessions, Google identities and approved devices.
  std::string credentials(const UserToken& user) {
    // The inner table gives the token a name, so the five subqueries share a single bound
    // parameter. COUNT(*) is never NULL, so CONCAT_WS drops nothing and the string has five
    // numbers in a fixed order: "2 1 1 1 1" means two live sessions and one of each other kind.
    return must(Transactor(server.db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ',
          (SELECT COUNT(*) FROM user_sessions WHERE user_token = token_of_user AND deleted_at IS NULL),
          (SELECT COUNT(*) FROM api_keys WHERE owner_user_token = token_of_user AND maybe_deleted_at IS NULL),
          (SELECT COUNT(*) FROM mcp_sessions WHERE user_token = token_of_user AND maybe_deleted_at IS NULL),
          (SELECT COUNT(*) FROM google_sign_in_accounts WHERE maybe_user_token = token_of_user),
          (SELECT COUNT(*) FROM user_login_challenges
            WHERE maybe_deciding_user_token = token_of_user AND status = 'approved'))
        FROM (SELECT token AS token_of_user FROM users WHERE token = ?) AS user)",
                                                             user));
  }

  TestServer server;
};

// An account is taken over if it has no credits and no confirmed address and the code isn't
// redeemed from the user's own session. A single credit is enough to prevent it, while a staff
// session in the browser is not.
TEST_F(AccountTakeoverTest, TheFirstResetCodeEndsTheCredentialsOfSomeoneElse) {
  enum class Browser : uint8_t { SignedOut, Own, Staff };
  struct {
    bool is_taken_over;
    Columns user = {};
    uint64_t credits = 0;
    Browser browser = Browser::SignedOut;
  } cases[] = {
      {false, {}, 1},
      {true},
      {true, {}, 0, Browser::Staff},
      {false, {}, 0, Browser::Own},
      {false, {{"email_confirmed", true}}},
      {false, {{"email_confirmed_by_google", true}}},
  };
  std::vector<std::pair<UserToken, std::string>> outcomes;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    auto user = make_user(server.db, {.columns = c.user});
    make_wallet(server.db, user, c.credits);
    auto session = make_session(server.db, user);
    auto by_session = server.session_cookie(session), browser = http::Headers();
    // Read while the session is still live, so that the same record can be put back into the cache
    // after the redemption.
    auto cached = must(mysql_queries::get_user_session_by_token(server.db, session.text)).value();
    EXPECT_EQ(server.ask("GET", "/v1/api_keys/list", by_session).status, 200);  // puts the session into the cache
    server.db.insert("api_keys", {{"owner_user_token", user}});
    server.db.insert("mcp_sessions", {{"user_token", user}});
    server.db.insert("google_sign_in_accounts", {{"maybe_user_token", user}});
    server.db.insert("user_login_challenges", {{"maybe_deciding_user_token", user}, {"status", "approved"}});
    if (c.browser == Browser::Own) browser = by_session;
    // The staff session is a second row for the same user. This case still expects one session at
    // the end, so a takeover ends the staff session too.
    if (c.browser == Browser::Staff)
      browser = server.session_cookie(make_session(server.db, user, {{"maybe_impersonation_user_token", "user_mod"}}));

    EXPECT_THAT(redeem_code(user, browser), StartsWith("200"));
    // After a takeover, the one session left is the one that the redemption itself opened.
    // Otherwise the earlier session, the new one and one of each other credential remain.
    outcomes.emplace_back(user, c.is_taken_over ? "1 0 0 0 0" : "2 1 1 1 1");
    // The credentials of all other users must stay as they were.
    for (const auto& [any_user, expected] : outcomes) EXPECT_EQ(credentials(any_user), expected) << any_user.text;
    // A simultaneous request may have read the session before it ended.
    server.state->redis_cache.persist_to_cache(RedisCacheKeys::session_record_user(session.text), cached);
    // The old record is back in the cache, so a 401 shows that a cached record alone doesn't let a
    // request in.
    EXPECT_EQ(server.ask("GET", "/v1/api_keys/list", by_session).status, c.is_taken_over ? 401 : 200);
  }
}

TEST_F(AccountTakeoverTest, LaterResetCodesEndNothing) {
  auto user = make_user(server.db);
  // The user starts without credentials. The second round finds two sessions, so the second code
  // left alone the session that the first one had opened.
  for (auto expected : {"1 0 0 0 0", "2 0 0 0 0"}) {
    EXPECT_THAT(redeem_code(user), StartsWith("200"));
    EXPECT_EQ(credentials(user), expected);
  }
}

// Each request has been accepted already when the owner takes over the account, but hasn't stored anything yet.
TEST_F(AccountTakeoverTest, NoCredentialIsStoredAtTheSameMoment) {
  SetEnvironment domain("FRONT_END_DOMAIN", "lumora.example");
  // Bcrypt is slow on purpose, so one hash serves the users of all rounds.
  const auto hash = must(bcrypt_hash_password("secret"));
  const std::string approval_token(43, 'A');
  // The row holds the hash of the approval token, while the request below sends the token itself.
  // It is pending and has an hour left, so it is open for a decision.
  server.db.insert("user_login_challenges", {{"approval_token_sha256", must(secret_hash(approval_token))},
                                             {"status", "pending"},
                                             {"expires_at", utc_now() + std::chrono::hours(1)}});
  const std::pair<std::string, std::string> requests[] = {
      {"/v1/login", R"({"username_or_email":"thief@example.com","password":"secret"})"},
      {"/v1/user/change_password", R"({"password":"secret","password_confirmation":"secret"})"},
      {"/v1/user/edit_email", R"({"email_address":"other@example.com"})"},
      {"/v1/api_keys/create", R"({"name":"robot"})"},
      {"/v1/mcp/session/create", "{}"},
      {"/v1/login_challenges/decide", fmt::format(R"({{"approval_token":"{}","approve":true}})", approval_token)},
  };
  for (const auto& [path, body] : requests) {
    SCOPED_TRACE(path);
    auto user = make_user(server.db, {.email_address = "thief@example.com", .columns = {{"password_hash", hash}}});
    auto browser = server.signed_in(user);
    browser.add("Origin", "https://app.lumora.example");
    auto owner = must(server.db.pool().begin());
    // The owner's transaction holds the lock on the user's row from here until its commit, and the
    // request in the other thread has to wait for it. Without waiting for the blocked statement,
    // the takeover could finish before the request even begins, and the test would pass without
    // meeting the race.
    must(mysql_queries::lock_user(owner, user));
    std::string response;
    // Declared after response, so it is destroyed, and thereby joined, first if the test leaves
    // early. The response may be read only after the join.
    std::jthread thief([&] { response = post(path, body, browser); });
    wait_for_blocked_statement(server.db);
    must(mysql_queries::claim_unconfirmed_account(owner, user));
    must(owner.commit());
    thief.join();
    EXPECT_THAT(response, StartsWith("401"));
    EXPECT_EQ(credentials(user), "0 0 0 0 0");
    // The claim put * in place of the password hash, and neither the new password nor the new
    // address was written over it.
    EXPECT_EQ(must(Transactor(server.db).fetch_one<std::string>(
                  "SELECT CONCAT(email_address, password_hash) FROM users WHERE token = ?", user)),
              "thief@example.com*");
    // Frees the address, because the next round makes a user with the same one.
    must(Transactor(server.db).execute("DELETE FROM users"));
  }
}

TEST_F(AccountTakeoverTest, StaffWhoActAsAUserLeaveNoCredentialsOfTheirOwn) {
  auto ann = make_user(server.db, {.username = "ann"}), moderator = make_user(server.db, {.role = "mod"});
  auto by_staff = server.session_cookie(make_session(server.db, ann, {{"maybe_impersonation_user_token", moderator}}));
  const std::pair<const char*, const char*> requests[] = {
      {"/v1/api_keys/create", R"({"name":"robot"})"},
      {"/v1/mcp/session/create", "{}"},
      {"/v1/user/change_password", R"({"password":"secret","password_confirmation":"secret"})"},
      {"/v1/user/edit_email", R"({"email_address":"anna@example.com"})"},
  };
  // CONCAT_WS skips NULL, so the string ends after the 0 or 1 while there is no email change. The
  // subquery reads the whole of user_email_changes and fails if it finds more than one row, so the
  // test may cause just one change. LIKE gives 1 for a bcrypt hash, which starts with $2.
  auto account = [&] {
    return must(Transactor(server.db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ', email_address, password_hash LIKE '$2%',
          (SELECT CONCAT_WS(' ', old_email, new_email, maybe_changed_by_user_token) FROM user_email_changes))
        FROM users WHERE token = ?)",
                                                             ann));
  };
  for (auto [path, body] : requests) EXPECT_THAT(post(path, body, by_staff), StartsWith("401")) << path;
  // The single session is the one that staff use. Ann's own sessions are made further down.
  EXPECT_EQ(credentials(ann), "1 0 0 0 0");
  EXPECT_EQ(account(), "ann@example.com 0");
  // The same bodies succeed with sessions of ann's own, so the refusals above come from the staff
  // session and not from the input.
  for (auto [path, body] : requests) EXPECT_THAT(post(path, body, server.signed_in(ann)), StartsWith("200")) << path;
  EXPECT_EQ(account(), "anna@example.com 1 ann@example.com anna@example.com " + ann.text);
}

}  // namespace
