#include <gmock/gmock.h>

#include <thread>

#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/token_signer.h"

namespace {

using testing::HasSubstr, testing::SizeIs;

const TokenSigner google("key_1"), newer_key("key_2");

class GoogleSsoTest : public testing::Test {
 protected:
  GoogleSsoTest() {
    certs.answer("GET", "/certs", {.body = google.key_set()});
    server.state->google_sign_in = {.certs = GoogleSignInCert(certs.url() + "/certs"), .rules = {.audience = "us"}};
  }

  // The defaults describe a token that passes. The hd claim is included, so a verified example.com
  // address counts as confirmed unless a test removes that claim, and a negative lifetime makes an
  // expired token.
  static std::string claims(std::string_view subject, std::string_view email_address, bool is_verified,
                            std::string_view audience = "us", std::chrono::seconds lifetime = std::chrono::hours(1)) {
    return fmt::format(R"({{"iss":"https://accounts.google.com","aud":"{}","exp":{},"sub":"{}","email":"{}",)"
                       R"("email_verified":{},"hd":"example.com","name":"A B"}})",
                       audience, (utc_now() + lifetime).time_since_epoch().count(), subject, email_address,
                       is_verified);
  }
  // Renames the claim so that the JSON stays valid: "hd":"example.com" becomes
  // "other":"example.com". The claim must be present, because a failed find plus one wraps to 0
  // and the start of the text would be overwritten.
  static std::string without(std::string_view claim, std::string claims) {
    return claims.replace(claims.find(fmt::format("\"{}\":", claim)) + 1, claim.size(), "other");
  }
  // The text in more is inserted unescaped behind the first field, so it must start with a comma.
  http::Response sign_in(const std::string& token, std::string_view more = "", http::Headers headers = {}) {
    return server.ask("POST", "/v1/accounts/google_sso", std::move(headers),
                      fmt::format(R"({{"google_credential":"{}"{}}})", token, more));
  }
  // Returns the token of the user whom the response's cookie signs in.
  std::string user_of(const http::Response& response) {
    auto cookie = std::string(response.headers.get("Set-Cookie").value_or(""));
    auto info = server.ask("GET", "/v1/session", {{"Cookie", cookie.substr(0, cookie.find(';'))}}).body;
    // The searched text is 14 characters long, so the token starts at found + 14 and ends at the
    // next quote. Without a token the whole body is returned, which makes a failed comparison
    // readable.
    auto found = info.find("\"user_token\":\"");
    return found == info.npos ? info : info.substr(found + 14, info.find('"', found + 14) - found - 14);
  }
  template <class T = std::string>
  T one(std::string_view select) {
    return must(Transactor(server.db).fetch_one<T>(select));
  }

  // Declared before server and so destroyed after it, which keeps the certificate address
  // reachable while the server shuts down.
  StandIn certs;
  TestServer server;
};

TEST_F(GoogleSsoTest, NewUsersGetAnAccountAndFindItAgain) {
  auto ben = make_user(server.db, {.username = "ben"});
  auto first = sign_in(google.sign(claims("1", " New@Example.com ", true)), R"(,"maybe_referral_username":"ben")");
  ASSERT_EQ(first.status, 200) << first.body;
  auto user = user_of(first);
  auto display_name = one("SELECT display_name FROM users WHERE username != 'ben'");
  EXPECT_THAT(first.body, HasSubstr(fmt::format(
                              R"("username_not_yet_customized":true,"maybe_user_display_name":"{}"}})", display_name)));
  // CONCAT_WS skips NULL, so a missing value would shorten the text and fail the comparison.
  EXPECT_EQ(one(R"(SELECT CONCAT_WS(' ', token, email_address, email_confirmed_by_google, password_hash,
                                    maybe_feature_flags, maybe_signup_method, maybe_referral_user_token)
                   FROM users WHERE username = LOWER(display_name) AND username != 'ben')"),
            fmt::format("{} new@example.com 1 * studio,video_style_transfer google_sign_in {}", user, ben));
  EXPECT_EQ(one("SELECT CONCAT_WS(' ', invited_user_token, referrer_user_token) FROM user_referrals"),
            fmt::format("{} {}", user, ben));

  // The same subject with another, unverified address still finds the user, and the stored claims
  // follow. The version is 1 after this change and must still be 1 after the next sign-in, which
  // brings the same claims and so causes no update.
  auto again = sign_in(google.sign(claims("1", "Other@Example.com", false)));
  EXPECT_EQ(user_of(again), user);
  EXPECT_THAT(
      again.body,
      HasSubstr(fmt::format(R"("username_not_yet_customized":false,"maybe_user_display_name":"{}"}})", display_name)));
  constexpr auto identity =
      "SELECT CONCAT_WS(' ', email_address, is_email_verified, maybe_name, version) FROM google_sign_in_accounts";
  EXPECT_EQ(one(identity), "Other@Example.com 0 A B 1");
  sign_in(google.sign(claims("1", "Other@Example.com", false)));
  EXPECT_EQ(one(identity), "Other@Example.com 0 A B 1");
  EXPECT_THAT(certs.requests(), SizeIs(1));
}

TEST_F(GoogleSsoTest, AnAccountGoesToTheOwnerOfItsAddress) {
  auto confirmed = make_user(server.db, {.username = "ann", .columns = {{"email_confirmed", true}}});
  auto unconfirmed = make_user(server.db, {.username = "ben"});
  auto by_ann = server.signed_in(confirmed), by_impostor = server.signed_in(unconfirmed);

  for (const auto& token :
       {claims("1", "ann@example.com", false), without("email_verified", claims("1", "ann@example.com", true))})
    EXPECT_EQ(sign_in(google.sign(token)).status, 400) << token;
  EXPECT_EQ(one<int>("SELECT COUNT(*) FROM google_sign_in_accounts"), 0);
  // A zero-width space, a soft hyphen and a full-width letter make addresses that resemble Ann's
  // but must not match it in the lookup. Each opens an account of its own, which makes five users
  // with the two above.
  for (std::string like_anns : {"ann\u200b@example.com", "ann@exam\u00adple.com", "\uff41nn@example.com"})
    EXPECT_NE(user_of(sign_in(google.sign(claims(like_anns, like_anns, true)))), confirmed.text) << like_anns;
  EXPECT_EQ(user_of(sign_in(google.sign(claims("1", "Ann@Example.com", true)))), confirmed.text);
  EXPECT_EQ(user_of(sign_in(google.sign(claims("2", "ben@example.com", true)))), unconfirmed.text);
  // Ann's address was confirmed beforehand, so her session survives. Ben's wasn't, so whoever held
  // that account before is signed out.
  EXPECT_THAT(server.ask("GET", "/v1/session", by_ann).body, HasSubstr(R"("logged_in":true)"));
  EXPECT_THAT(server.ask("GET", "/v1/session", by_impostor).body, HasSubstr(R"("logged_in":false)"));
  EXPECT_EQ(one<int>("SELECT COUNT(*) FROM users"), 5);
}

// Google checked the address only once, so it may have been Ann's for years.
TEST_F(GoogleSsoTest, AFormerOwnerOfTheAddressIsRejected) {
  auto ann = make_user(server.db, {.username = "ann"}), ben = make_user(server.db, {.username = "ben"});
  auto by_staff = server.session_cookie(make_session(server.db, ann, {{"maybe_impersonation_user_token", ben}}));
  auto token = google.sign(without("hd", claims("1", "ann@example.com", true)));
  // No cookie, another user's session, and a session in which Ben acts as Ann: none of them counts
  // as Ann's own.
  for (const auto& browser : {http::Headers(), server.signed_in(ben), by_staff}) {
    auto refused = sign_in(token, "", browser);
    EXPECT_EQ(refused.status, 400);
    EXPECT_THAT(refused.body,
                HasSubstr(R"("message":"there is already an account with this email address; please log)"));
    EXPECT_FALSE(refused.headers.get("Set-Cookie"));
  }
  // The order matters. Ann's session links the identity, and the browser without a cookie then
  // finds it by its subject, with no look at the address.
  for (const auto& browser : {server.signed_in(ann), http::Headers()})
    EXPECT_EQ(user_of(sign_in(token, "", browser)), ann.text);

  EXPECT_EQ(sign_in(google.sign(without("hd", claims("2", "new@example.com", true)))).status, 200);
  EXPECT_EQ(one<int>("SELECT COUNT(*) FROM users WHERE email_confirmed_by_google"), 0)
      << "a confirmed address would keep its former owner in the account after a password reset";
}

TEST_F(GoogleSsoTest, FormerHoldersOfTheAccountAreLockedOut) {
  auto impostor = google.sign(claims("1", "ann@example.com", false));
  UserToken user(user_of(sign_in(impostor)));
  auto by_impostor = server.signed_in(user);
  EXPECT_EQ(server.ask("GET", "/v1/api_keys/list", by_impostor).status, 200);  // puts the session into the cache
  server.db.insert("user_login_challenges", {{"status", "approved"}, {"maybe_deciding_user_token", user}});

  // The second subject confirms the address and takes over the account. The first one's session
  // must end although it was cached, and its identity and the approved challenge must stop
  // working.
  EXPECT_EQ(user_of(sign_in(google.sign(claims("2", "ann@example.com", true)))), user.text);
  EXPECT_EQ(server.ask("GET", "/v1/api_keys/list", by_impostor).status, 401);
  EXPECT_FALSE(sign_in(impostor).headers.get("Set-Cookie"));
  EXPECT_EQ(one("SELECT status FROM user_login_challenges"), "failed");
}

TEST_F(GoogleSsoTest, AnAccountThatChangesHandsMeanwhileIsLeftAlone) {
  auto user = make_user(server.db, {.username = "ann"});
  server.db.insert("google_sign_in_accounts", {{"subject", "1"}, {"maybe_user_token", user}});
  // The stored subject 1 reaches the lock in open_session, and the unknown subject 2 reaches it in
  // handle_new_sso_account_for_existing_user. The first change also empties the table for the
  // second round.
  for (const auto& [subject, change] :
       {std::pair("1", "DELETE FROM google_sign_in_accounts"), {"2", "UPDATE users SET email_address = 'ben@b.c'"}}) {
    auto other = must(server.db.pool().begin());
    must(mysql_queries::lock_user(other, user));
    http::Response response;
    std::jthread request([&] { response = sign_in(google.sign(claims(subject, "ann@example.com", true))); });
    // The change has to wait until the request has read the old state and is blocked on the lock.
    // Made sooner, it would be seen by the first lookup, and the check under the lock wouldn't be
    // tested.
    wait_for_blocked_statement(server.db);
    must(Transactor(other).execute(change));
    must(other.commit());
    request.join();
    EXPECT_EQ(response.status, 401) << change;
    EXPECT_EQ(one<int>("SELECT (SELECT COUNT(*) FROM user_sessions) + (SELECT COUNT(*) FROM google_sign_in_accounts)"),
              0);
  }
}

TEST_F(GoogleSsoTest, SimultaneousFirstSignInsShareAnAccount) {
  for (auto name : {"ann", "ben"}) make_user(server.db, {.username = name});
  // One address belongs to a user and the other to nobody, so both ways of adding an identity are
  // raced.
  for (std::string address : {"ann@example.com", "new@example.com"}) {
    // Lets neither request store the identity before both have found out that it is new.
    auto other = must(server.db.pool().begin());
    must(mysql_queries::insert_google_sign_in_account(other, {.subject = address}, {}, ""));
    http::Response responses[2];
    {
      // The threads join at the end of this block, so both responses are complete before they are
      // read.
      std::vector<std::jthread> requests;
      for (auto& response : responses)
        requests.emplace_back([&] {
          response = sign_in(google.sign(claims(address, address, true)), R"(,"maybe_referral_username":"ben")");
        });
      wait_for_blocked_statement(server.db, 2);
      // Once this row is gone, one request stores the identity. The other fails and must find that
      // identity in its second lookup.
      must(other.rollback());
    }
    auto user = one(fmt::format("SELECT token FROM users WHERE email_address = '{}'", address));
    for (const auto& response : responses) EXPECT_EQ(user_of(response), user) << address << response.body;
  }
  // Ann, Ben and one new user make three, with one identity for each of the two addresses. Just
  // the new user counts as referred.
  EXPECT_EQ(one(R"(SELECT CONCAT_WS(' ', COUNT(*), (SELECT COUNT(*) FROM google_sign_in_accounts),
                                    (SELECT COUNT(*) FROM user_referrals))
                   FROM users)"),
            "3 2 1");
}

TEST_F(GoogleSsoTest, OnlyTheAccountsOwnSessionKeepsItsPasswordAndKeys) {
  auto other = make_user(server.db);
  // A case says whether the session is the user's own, gives its extra columns, and lists the
  // expected confirmation, password and number of live API keys. Only an own session that is
  // neither deleted nor used for impersonation keeps the hash and the key; the address is
  // confirmed in all four.
  const std::tuple<bool, Columns, std::string> cases[] = {
      {true, {}, "1 hash 1"},
      {true, {{"deleted_at", "2024-05-01 12:00:00"}}, "1 * 0"},
      {true, {{"maybe_impersonation_user_token", other}}, "1 * 0"},
      {false, {}, "1 * 0"},
  };
  for (const auto& [is_own, columns, expected] : cases) {
    auto user = make_user(server.db, {.columns = {{"password_hash", "hash"}}});
    server.db.insert("api_keys", {{"owner_user_token", user}});
    auto session = server.session_cookie(make_session(server.db, is_own ? user : other, columns));
    auto address = one(fmt::format("SELECT email_address FROM users WHERE token = '{}'", user));
    EXPECT_EQ(user_of(sign_in(google.sign(claims(user.text, address, true)), "", session)), user.text);
    EXPECT_EQ(one(fmt::format(R"(
        SELECT CONCAT_WS(' ', email_confirmed_by_google, password_hash,
          (SELECT COUNT(*) FROM api_keys WHERE owner_user_token = users.token AND maybe_deleted_at IS NULL))
        FROM users WHERE token = '{}')",
                              user)),
              expected);
  }
}

TEST_F(GoogleSsoTest, RejectsTokensThatGoogleDidNotIssueForUs) {
  // Has the same key id as google but another key, so a matching id alone must not be enough.
  const TokenSigner impostor("key_1");
  for (const auto& token : {google.sign(claims("1", "a@b.c", true, "them")),
                            google.sign(claims("1", "a@b.c", true, "us", -std::chrono::hours(1))),
                            impostor.sign(claims("1", "a@b.c", true)), std::string("x")}) {
    auto refused = sign_in(token);
    EXPECT_EQ(refused.status, 400);
    EXPECT_THAT(refused.body, HasSubstr("invalid google credential"));
    EXPECT_FALSE(refused.headers.get("Set-Cookie"));
  }
  EXPECT_THAT(sign_in(google.sign(R"({"iss":"accounts.google.com","aud":"us"})")).body,
              HasSubstr("no subject in google claims"));
  // In the raw string, \r stays a JSON escape, so the address gets its carriage return when the
  // claims are parsed.
  EXPECT_THAT(sign_in(google.sign(claims("1", R"(a\r@b.c)", true))).body,
              HasSubstr("invalid email address in google claims"));
  EXPECT_EQ(one<int>("SELECT COUNT(*) FROM user_sessions"), 0);
}

TEST_F(GoogleSsoTest, FetchesKeysWhenTheyAreMissing) {
  server.state->google_sign_in.certs = GoogleSignInCert(certs.url() + "/none");
  EXPECT_EQ(sign_in(google.sign(claims("1", "a@b.c", true))).status, 500);

  server.state->google_sign_in.certs = GoogleSignInCert(certs.url() + "/rotating");
  certs.answer("GET", "/rotating", {.body = google.key_set()});
  // The answers are given in turn: the first fetch brings only the old key, and the forced one
  // after the failed check brings the new. The last sign-in needs no fetch, so with the one to
  // /none there are three requests.
  certs.answer("GET", "/rotating", {.body = newer_key.key_set()});
  EXPECT_EQ(sign_in(google.sign(claims("1", "a@b.c", true))).status, 200);
  EXPECT_EQ(sign_in(newer_key.sign(claims("1", "a@b.c", true))).status, 200);
  EXPECT_EQ(sign_in(newer_key.sign(claims("1", "a@b.c", true))).status, 200);
  EXPECT_THAT(certs.requests(), SizeIs(3));
}

}  // namespace
