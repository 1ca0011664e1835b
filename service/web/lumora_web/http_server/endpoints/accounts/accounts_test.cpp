#include <gmock/gmock.h>

#include <thread>

#include "lib/passwords/bcrypt.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::HasSubstr, testing::MatchesRegex, testing::StartsWith;

// Computed once for all tests, because bcrypt is slow on purpose. value() throws if hashing fails,
// which ends the program before a test runs.
const std::string hash_of_secret = bcrypt_hash_password("secret").value();

class AccountsTest : public testing::Test {
 protected:
  // Returns the status and the body.
  std::string post(std::string path, std::string body, http::Headers headers = {}) {
    auto response = server.ask("POST", std::move(path), std::move(headers), std::move(body));
    return fmt::format("{} {}", response.status, response.body);
  }
  std::string log_in(std::string_view name, std::string_view password) {
    return post("/v1/login", fmt::format(R"({{"username_or_email":"{}","password":"{}"}})", name, password));
  }
  // Reads one column per row, so queries for several columns join them with CONCAT_WS. That
  // function skips NULL: a missing value leaves no gap in the expected string.
  template <class T = std::string>
  std::vector<T> rows(std::string_view select) {
    return must(Transactor(server.db).fetch_all<T>(select));
  }

  TestServer server;
};

// MatchesRegex has to match the whole text, so this also shows that the answer holds nothing
// besides the success flag and the signed session.
const auto signed_in = MatchesRegex(R"re(200 \{"success":true,"signed_session":"[-.A-Za-z0-9_]+"\})re");

// ---- Signing up ----

TEST_F(AccountsTest, SignUpReportsWhatIsWrongWithEachField) {
  make_user(server.db, {.username = "ann", .email_address = "username@example.com"});
  // One answer reports the errors of several fields together, but one error per field. In the
  // first case the password abcde is too short and also differs from its confirmation, and only
  // the length is reported. The six letters of abcdef are enough.
  struct {
    std::string_view username, password, confirmation, email_address, error;
  } cases[] = {
      {"xy", "abcde", "abcdef", "nowhere",
       R"("BadInput","error_fields":{"email_address":"invalid email address",)"
       R"("password":"password is too short","username":"username is too short"})"},
      {"x y z", "abcdef", "abcdeF", "a@b.c",
       R"("BadInput","error_fields":{"password":"passwords do not match",)"
       R"("username":"invalid username characters"})"},
      {"Admin", "abcdef", "abcdef", "a@b.c",
       R"("UsernameReserved","error_fields":{"username":"username is reserved"})"},
      {"wetback", "abcdef", "abcdef", "a@b.c", R"("BadInput","error_fields":{"username":"username contains slurs"})"},
      {"ANN", "abcdef", "abcdef", "a@b.c", R"("UsernameTaken","error_fields":{"username":"username is taken"})"},
      {"ben", "abcdef", "abcdef", " USERNAME@example.com ",
       R"("EmailTaken","error_fields":{"email_address":"email is taken"})"},
      {"ben", "abcdef", "abcdef", R"(a\r@b.c)",
       R"("BadInput","error_fields":{"email_address":"invalid email address"})"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(
        post("/v1/create_account",
             fmt::format(R"({{"username":"{}","password":"{}","password_confirmation":"{}","email_address":"{}"}})",
                         c.username, c.password, c.confirmation, c.email_address)),
        fmt::format(R"(400 {{"success":false,"error_type":{}}})", c.error));
  // The one user is the one made at the start, so no refused sign-up left a row behind.
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM users"), std::vector{1});
}

TEST_F(AccountsTest, SignUpRecordsWhereTheUserCameFrom) {
  // The referrer has to exist before the sign-up. The request names him as "Ben", and he is found
  // as ben.
  auto ben = make_user(server.db, {.username = "ben"});
  EXPECT_THAT(
      post(
          "/create_account",
          R"({"username":"Cai_1","password":" secret ","password_confirmation":" secret ",)"
          R"("email_address":" \u202aCai@Example.com\u202c\r\n","signup_source":"lumora","maybe_referral_username":"Ben"})",
          {{"Referer", "https://example.com/page"}, {"Origin", "https://murmela.example"}}),
      signed_in);
  EXPECT_THAT(rows(R"(
      SELECT CONCAT_WS(' ', username, display_name, email_address, maybe_source, maybe_signup_method,
        maybe_referral_url, maybe_referral_partner, maybe_feature_flags, can_access_studio)
      FROM users
      WHERE username != 'ben')"),
              testing::ElementsAre("cai_1 Cai_1 cai@example.com lumora email_password https://example.com/page Ben "
                                   "studio,video_style_transfer 1"));
  EXPECT_EQ(rows("SELECT CONCAT(referrer_user_token, ' ', maybe_referral_url) FROM user_referrals"),
            std::vector{ben.text + " https://example.com/page"});
  // The join ties the event to the new user as its target, and the last condition requires the
  // same user as the created entity.
  EXPECT_EQ(rows<int>(R"(
      SELECT COUNT(*)
      FROM firehose_entries JOIN users ON maybe_target_user_token = users.token
      WHERE event_type = 'user_sign_up' AND username = 'cai_1' AND maybe_created_entity_token = users.token)"),
            std::vector{1});
  // Signing up keeps the spaces around a password as part of it, so the login without them is
  // refused. The username is matched in any letter case.
  EXPECT_THAT(log_in("CAI_1", " secret "), signed_in);
  EXPECT_THAT(log_in("CAI_1", "secret"), StartsWith("401"));
}

TEST_F(AccountsTest, SignUpDropsUrlsThatWouldRunAScript) {
  make_user(server.db, {.username = "ben"});
  // In the first case both URLs are dropped despite the no-break space, the tab and the mixed
  // case, and the Referer doesn't take the place of the dropped referral URL. In the second,
  // /data:c stays because it is a path, while the script in the Referer is dropped. In the third,
  // javascript: is part of a query and harmless, and the URL in the body wins over the Referer.
  struct {
    std::string_view fields;
    std::string referer;
  } cases[] = {
      {R"("maybe_referral_url":"javascript:a","maybe_landing_url":"\u00a0Java\tScript:b")", "https://a.b"},
      {R"("maybe_landing_url":"/data:c")", "javascript:a"},
      {R"("maybe_referral_url":"https://a.b?c=javascript:d")", "https://e.f"},
  };
  // The format string uses {0} twice but i++ is evaluated once per round, so the users are cai0,
  // cai1 and cai2 with addresses to match.
  for (int i = 0; const auto& c : cases)
    EXPECT_THAT(post("/v1/create_account",
                     fmt::format(R"({{"username":"cai{0}","password":"secret","password_confirmation":"secret",)"
                                 R"("email_address":"{0}@example.com","maybe_referral_username":"ben",{1}}})",
                                 i++, c.fields),
                     {{"Referer", c.referer}}),
                signed_in);
  // Both tables have to hold the same filtered URLs. The WHERE clause travels with the table name
  // because ben, who didn't sign up here, has a row in users but is no referred user. Ordering by
  // id gives the order of the cases.
  for (std::string_view table : {"users WHERE username != 'ben'", "user_referrals"})
    EXPECT_THAT(
        rows(fmt::format("SELECT CONCAT_WS(' ', maybe_referral_url, maybe_landing_url) FROM {} ORDER BY id", table)),
        testing::ElementsAre("", "/data:c", "https://a.b?c=javascript:d"));
}

// ---- Signing in ----

TEST_F(AccountsTest, LoginErrorsRevealLittle) {
  auto user = [&](std::string username, std::string hash, bool is_banned = false) {
    make_user(server.db, {.username = username, .columns = {{"password_hash", hash}, {"is_banned", is_banned}}});
  };
  user("ann", hash_of_secret);
  user("banned", hash_of_secret, true);
  user("google", "*");
  user("broken", "");
  // An unknown name, a banned user, a wrong password and an overlong one get this same answer word
  // for word, so a caller can't tell which names exist or are banned.
  auto invalid = R"(401 {"success":false,"error_type":"InvalidCredentials","error_message":"invalid credentials"})";
  EXPECT_EQ(log_in("nobody", "secret"), invalid);
  EXPECT_EQ(log_in("banned", "secret"), invalid);
  EXPECT_EQ(log_in("ann", "Secret"), invalid);
  // Far more than the 72 bytes that bcrypt takes into account. It has to count as a wrong password
  // and not as a server error.
  EXPECT_EQ(log_in("ann", std::string(5000, 'x')), invalid);
  // The stored * marks an account without a password. Sending * as the password must not match it
  // as text.
  EXPECT_EQ(log_in("google", "*"), R"(401 {"success":false,"error_type":"AccountNeedsPassword","error_message":)"
                                   R"("account was created without a password; please try password reset"})");
  EXPECT_EQ(log_in("broken", "secret"),
            R"(500 {"success":false,"error_type":"ServerError","error_message":"server error"})");
  EXPECT_THAT(log_in("Ann@Example.COM", "secret"), signed_in);
}

TEST_F(AccountsTest, OlderAccountsKeepAddressesThatAreInvalidToday) {
  // Here \r is a real carriage return, stored directly by make_user. Signing up refuses the same
  // address, but the login still has to find it, so it can't apply the rules for new addresses.
  make_user(server.db, {.email_address = "a\r@b.c", .columns = {{"password_hash", hash_of_secret}}});
  EXPECT_THAT(log_in(R"(a\r@b.c)", "secret"), signed_in);
}

TEST_F(AccountsTest, StaffSignInAsAUserOncePerGrant) {
  // Without a password of her own, ann's account answers AccountNeedsPassword whenever a secret
  // isn't accepted as a grant. That makes a refused grant easy to tell from a redeemed one.
  auto ann = make_user(server.db, {.username = "ann", .columns = {{"password_hash", "*"}}});
  make_user(server.db, {.username = "ben", .columns = {{"password_hash", hash_of_secret}}});
  auto moderator = make_user(server.db, {.role = "mod"});
  // Stores a secret with which the moderator can sign in as ann through the normal login. A
  // negative lifetime makes a grant that has already expired.
  auto grant = [&](std::string secret, std::chrono::seconds lifetime) {
    auto transaction = must(server.db.pool().begin());
    must(mysql_queries::insert_user_impersonation_request(
        transaction, {ann, moderator, std::move(secret), "10.0.0.1", utc_now() + lifetime}));
    must(transaction.commit());
  };
  grant("grant", std::chrono::minutes(5));
  grant("expired", std::chrono::seconds(-1));
  // The grant was made for ann, so it doesn't open ben's account. He has a password, hence the
  // other error.
  EXPECT_THAT(log_in("ben", "grant"), HasSubstr("InvalidCredentials"));
  EXPECT_THAT(log_in("ann", "expired"), HasSubstr("AccountNeedsPassword"));

  std::string outcomes[2];
  // Two logins compete for one grant, and just one may win. Which one is open, so the outcomes are
  // compared without regard to order. Each thread writes its own element, and both are read after
  // the join.
  std::thread other([&] { outcomes[1] = log_in("ann", "grant"); });
  outcomes[0] = log_in("ann", "grant");
  other.join();
  EXPECT_THAT(outcomes, testing::UnorderedElementsAre(signed_in, HasSubstr("AccountNeedsPassword")));
  // One session exists despite three further attempts with a grant. It belongs to ann but records
  // the moderator, and the audit log below has a single entry for the same pair.
  EXPECT_EQ(rows("SELECT CONCAT_WS(' ', user_token, maybe_impersonation_user_token) FROM user_sessions"),
            std::vector{fmt::format("{} {}", ann, moderator)});
  EXPECT_EQ(rows("SELECT CONCAT_WS(' ', audit_action, maybe_entity_token, staff_user_token) FROM staff_audit_logs"),
            std::vector{fmt::format("impersonate_user_redeem {} {}", ann, moderator)});
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM users WHERE maybe_feature_flags IS NOT NULL"), std::vector{0});

  grant("before the dismissal", std::chrono::minutes(5));
  // The grant was made while the moderator was still staff, so the check has to happen when it is
  // used. The second round lifts the ban again, so that the lost role alone is the reason for the
  // refusal.
  for (auto dismissal : {"is_banned = TRUE", "is_banned = FALSE, user_role_slug = 'user'"}) {
    must(Transactor(server.db).execute(fmt::format("UPDATE users SET {} WHERE token = ?", dismissal), moderator));
    EXPECT_THAT(log_in("ann", "before the dismissal"), HasSubstr("AccountNeedsPassword")) << dismissal;
  }
}

// ---- A forgotten password ----

class PasswordResetTest : public AccountsTest {
 protected:
  PasswordResetTest() {
    server.state->email.base_url = mail.url();
    mail.answer("POST", "/emails", {.body = R"({"id":"1"})"});
  }
  std::string ask_for_code(std::string_view name, http::Headers headers = {}) {
    return post("/v1/password_reset/request", fmt::format(R"({{"username_or_email":"{}"}})", name), std::move(headers));
  }
  // No time passes here. Emptying Redis removes the record of recent mails and with it the limit
  // of one mail per minute, but also everything else that the server keeps there, such as cached
  // sessions.
  void wait_for_the_next_mail() { must(redis::Pool({.url = server.redis_url}).command("FLUSHDB")); }
  // Skips the 7 characters of "?token=" and takes the 32 characters of the code after them. At
  // least one mail must have arrived, and the last one must contain the link.
  std::string last_code() {
    auto body = mail.requests().back().body;
    return body.substr(body.find("?token=") + 7, 32);
  }
  std::string redeem(std::string_view code, std::string_view password, std::string_view again) {
    return post("/v1/password_reset/redeem",
                fmt::format(R"({{"reset_token":"{}","new_password":"{}","new_password_validation":"{}"}})", code,
                            password, again));
  }
  StandIn mail;
  UserToken ann = make_user(server.db, {.username = "ann", .columns = {{"password_hash", hash_of_secret}}});
};

TEST_F(PasswordResetTest, TheMailedCodeSetsANewPasswordOnce) {
  EXPECT_EQ(ask_for_code("nobody"), R"(200 {"success":true})");
  EXPECT_THAT(mail.requests(), testing::IsEmpty());
  EXPECT_EQ(ask_for_code(" ANN "), R"(200 {"success":true})");
  // Kept to show further down that the newer code replaces it, although this one was never
  // redeemed.
  auto older_code = last_code();
  wait_for_the_next_mail();
  EXPECT_EQ(ask_for_code("Ann@Example.com"), R"(200 {"success":true})");
  auto code = last_code();
  // The stored job carries the same code as the mail that was sent directly. In the format string
  // each doubled brace stands for one.
  EXPECT_EQ(rows("SELECT CONCAT_WS(' ', destination_email_address, maybe_email_args) FROM mail_dispatch_jobs").back(),
            fmt::format(R"(ann@example.com {{"a":{{"Pr":{{"k":"{}"}}}}}})", code));

  // Neither of these two failures uses up the code, since the third attempt succeeds with it. The
  // spaces around a new password are removed before it is checked: " short " has 7 characters but
  // counts as 5, and " new secret" equals "new secret ".
  EXPECT_THAT(redeem(code, "new secret", "new Secret"), HasSubstr("PasswordsDoNotMatch"));
  EXPECT_THAT(redeem(code, " short ", "short"), StartsWith(R"(400 {"success":false,"kind":"PasswordTooShort")"));
  EXPECT_THAT(redeem(code, " new secret", "new secret "), signed_in);
  // A redeemed code, a replaced one and one that never existed get the same answer.
  for (const auto& used : {code, older_code, std::string("none")})
    EXPECT_EQ(redeem(used, "other secret", "other secret"),
              R"(400 {"success":false,"kind":"InvalidRedemption","message":"The redemption code is invalid, )"
              R"(has already been redeemed, or has been replaced by a newer code."})");
  EXPECT_THAT(log_in("ann", "secret"), StartsWith("401"));
  EXPECT_THAT(log_in("ann", "new secret"), signed_in);
  EXPECT_THAT(log_in("ann", " new secret"), signed_in);  // typed as it was when the password was set
}

TEST_F(PasswordResetTest, AnAccountGetsOneMailPerMinute) {
  make_user(server.db, {.username = "ben"});
  // The first three requests reach ann by name and by address, and together they cause one mail,
  // so the limit follows the account and not the text that was typed. Ben has a limit of his own,
  // which makes two mails.
  for (auto name : {"ann", "Ann@Example.com ", "ann", "ben"})
    EXPECT_EQ(ask_for_code(name), R"(200 {"success":true})") << name;
  EXPECT_THAT(mail.requests(), testing::SizeIs(2));
  // The join has no condition, so it counts pairs: two resets times two jobs make 4. The requests
  // over the limit added neither.
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM user_password_resets JOIN mail_dispatch_jobs"), std::vector{4});
  wait_for_the_next_mail();
  ask_for_code("ann");
  EXPECT_THAT(mail.requests(), testing::SizeIs(3));
}

TEST_F(PasswordResetTest, ACodeCannotConfirmAnAddressThatItWasNotSentTo) {
  ask_for_code("ann");
  EXPECT_THAT(post("/v1/user/edit_email", R"({"email_address":"ben@example.com"})", server.signed_in(ann)),
              StartsWith("200"));
  EXPECT_THAT(redeem(last_code(), "new secret", "new secret"), HasSubstr("InvalidRedemption"));
}

TEST_F(PasswordResetTest, TheMailHasTheBrandOfTheSiteThatRequestedIt) {
  SetEnvironment zentile("ZENTILE_WEBSITE_URL", "https://zentile.example"),
      murmela("MURMELA_WEBSITE_URL", "https://murmela.example"),
      sender("MURMELA_EMAIL_SENDER", "Murmela <m@m.example>");
  // An unknown origin gets the Zentile brand. Lumora has its own name in the text but borrows the
  // sender of Murmela and the page of Zentile. In development the link for Murmela leads to
  // localhost instead of the configured site.
  struct {
    std::string_view origin, brand, sender, page;
    ServerEnvironment environment = ServerEnvironment::Production;
  } cases[] = {
      {"https://other.example", "Zentile", "Zentile <no-reply@zentile.example>",
       "https://zentile.example/forgot-password/verify"},
      {"https://www.lumora.example", "Lumora", "Murmela <m@m.example>",
       "https://zentile.example/forgot-password/verify"},
      {"https://murmela.example", "Murmela", "Murmela <m@m.example>", "https://murmela.example/password-reset/verify"},
      {"https://murmela.example", "Murmela", "Murmela <m@m.example>", "http://localhost:7000/password-reset/verify",
       ServerEnvironment::Development},
  };
  for (const auto& c : cases) {
    server.state->server_environment = c.environment;
    // All cases mail the same account, so each one needs the limit cleared.
    wait_for_the_next_mail();
    EXPECT_EQ(ask_for_code("ann", {{"Origin", std::string(c.origin)}}), R"(200 {"success":true})");
    auto sent = mail.requests().back();
    EXPECT_EQ(sent.headers.get("Authorization"), "Bearer development-only");
    // The body is compared as raw JSON, so \n here is a backslash and an n. The subject says
    // Zentile for every brand; what varies is the sender, the name in the text and the link.
    EXPECT_THAT(sent.body, StartsWith(fmt::format(R"({{"from":"{}","to":["ann@example.com"],)"
                                                  R"("subject":"Zentile Password Reset","html":"\n      We received a )"
                                                  R"(request to reset your password on {}.\n)",
                                                  c.sender, c.brand)));
    EXPECT_THAT(sent.body, HasSubstr(fmt::format(R"(<a href=\"{}?token={}\">)", c.page, last_code())));
    EXPECT_THAT(sent.body, HasSubstr(fmt::format(R"(\n      {} Team\n    "}})", c.brand)));
  }
}

TEST_F(PasswordResetTest, ASiteWithoutSettingsUsesThoseOfTheOther) {
  server.state->server_environment = ServerEnvironment::Production;
  const std::string zentile = "https://zentile.example", murmela = "https://murmela.example",
                    zentile_page = zentile + "/forgot-password/verify",
                    murmela_page = murmela + "/password-reset/verify";
  // Sender and page fall back separately: in the fifth case the sender comes from Zentile while
  // the page stays that of Murmela. The fallback works in both directions, as the third and fourth
  // cases take both values from Murmela. In the last case there is a sender but no site to link
  // to, so nothing is sent.
  struct {
    std::optional<std::string> zentile_sender, zentile_url, murmela_sender, murmela_url;
    std::string_view origin;
    std::string sender, page;  // empty if no email can be sent
  } cases[] = {
      {"z@z.example", zentile, {}, {}, "https://murmela.example", "z@z.example", zentile_page},
      {"z@z.example", zentile, "", "", "https://lumora.example", "z@z.example", zentile_page},
      {{}, {}, "m@m.example", murmela, "https://other.example", "m@m.example", murmela_page},
      {{}, {}, "m@m.example", murmela, "https://lumora.example", "m@m.example", murmela_page},
      {"z@z.example", zentile, {}, murmela, "https://murmela.example", "z@z.example", murmela_page},
      {{}, zentile, "", murmela, "https://murmela.example", "", ""},
      {"z@z.example", {}, {}, {}, "https://other.example", "", ""},
  };
  for (const auto& c : cases) {
    SetEnvironment settings[] = {{"ZENTILE_EMAIL_SENDER", c.zentile_sender},
                                 {"ZENTILE_WEBSITE_URL", c.zentile_url},
                                 {"MURMELA_EMAIL_SENDER", c.murmela_sender},
                                 {"MURMELA_WEBSITE_URL", c.murmela_url}};
    wait_for_the_next_mail();
    auto response = c.sender.empty() ? R"(500 {"success":false,"kind":"Internal"})" : R"(200 {"success":true})";
    // The unknown name has to get the same answer as ann even when mails can't be sent. Otherwise
    // a wrong setting would reveal which accounts exist.
    for (auto name : {"nobody", "ann"})
      ASSERT_EQ(ask_for_code(name, {{"Origin", std::string(c.origin)}}), response) << name;
    if (c.sender.empty()) continue;
    EXPECT_THAT(mail.requests().back().body, StartsWith(fmt::format(R"({{"from":"{}")", c.sender)));
    EXPECT_THAT(mail.requests().back().body, HasSubstr(fmt::format(R"(<a href=\"{}?token=)", c.page)));
  }
  // Five of the seven cases have both a sender and a page, and in each of them ann got one mail
  // while nobody got none.
  EXPECT_THAT(mail.requests(), testing::SizeIs(5));

  // Removes the jobs of the cases above, so that the count below covers just the requests that
  // follow.
  must(Transactor(server.db).execute("DELETE FROM mail_dispatch_jobs"));
  wait_for_the_next_mail();
  server.state->email.api_key = "";
  // The request fails for ann too, yet her job stays in the table. Her second request doesn't add
  // another one.
  for (auto name : {"nobody", "ann", "ann"}) EXPECT_THAT(ask_for_code(name), StartsWith("500"));
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM mail_dispatch_jobs"), std::vector{1}) << "the worker can still send it";
}

TEST_F(PasswordResetTest, MailsGoOnlyToThePlainAddress) {
  // In the first case the text before the angle brackets is dropped, since it would otherwise
  // appear in the mail as if it were the recipient's name. The next two accounts name the same
  // mailbox in other spellings and get nothing, so the limit reaches across accounts. The quoted
  // local part has backslashes because the body is compared as JSON.
  struct {
    std::string stored, recipient;
  } cases[] = {
      {"your account is locked: http://evil.example <victim@example.com>", "victim@example.com"},
      {"locked <Victim@example.com>", ""},  // the same mailbox got an email a moment ago
      {" victim@example.com", ""},
      {"victim@example.com", "victim@example.com"},
      {"o'brien+tag@sub.example.co.uk", "o'brien+tag@sub.example.co.uk"},
      {R"("quoted local"@example.com)", R"(\"quoted local\"@example.com)"},
      {"Upper@Example.com", "Upper@Example.com"},
      {"jörg@bücher.example", "jörg@bücher.example"},
      {"a..b.@carrier_1.example", "a..b.@carrier_1.example"},
  };
  for (const auto& c : cases) {
    // The position in the array makes the names user0, user1 and so on, which keeps accounts apart
    // whose addresses are nearly the same.
    auto name = fmt::format("user{}", &c - cases);
    make_user(server.db, {.username = name, .email_address = c.stored});
    auto mails_before = mail.requests().size();
    EXPECT_EQ(ask_for_code(name), R"(200 {"success":true})") << c.stored;
    // The difference is compared with a bool, so it must be exactly 1 or 0. It is an ASSERT
    // because the check below would otherwise look at the mail of an earlier case.
    ASSERT_EQ(mail.requests().size() - mails_before, !c.recipient.empty()) << c.stored;
    if (c.recipient.empty()) continue;
    EXPECT_THAT(mail.requests().back().body, HasSubstr(fmt::format(R"("to":["{}"],)", c.recipient)));
  }
}

TEST_F(PasswordResetTest, AMailThatWasNotSentMayBeRequestedAgainAtOnce) {
  auto error = R"(500 {"success":false,"kind":"Internal"})", success = R"(200 {"success":true})";
  StandIn broken;
  broken.answer("POST", "/emails", {.status = 500});
  // The first address answers with status 500, and nothing is expected to listen on the second, so
  // both a refused mail and a failed connection are covered.
  for (const auto& url : {broken.url(), std::string("http://127.0.0.1:1")}) {
    server.state->email.base_url = url;
    EXPECT_EQ(ask_for_code("ann"), error);
  }
  server.state->email.base_url = mail.url();
  // The failures didn't start the minute, so this request sends a mail at once. The next one falls
  // within the minute: it reports success without sending.
  EXPECT_EQ(ask_for_code("ann"), success);
  EXPECT_EQ(ask_for_code("ann"), success);
  EXPECT_THAT(mail.requests(), testing::SizeIs(1));
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM mail_dispatch_jobs"), std::vector{1}) << "the worker also sends only one";
}

TEST_F(PasswordResetTest, AMailIsSentAgainIfThereWereTooManyAtOnce) {
  StandIn busy;
  for (int i = 0; i < 2; ++i) busy.answer("POST", "/emails", {.status = 429});
  busy.answer("POST", "/emails", {.body = R"({"id":"1"})"});
  server.state->email.base_url = busy.url();
  EXPECT_EQ(ask_for_code("ann"), R"(200 {"success":true})");
  EXPECT_THAT(busy.requests(), testing::SizeIs(3));
}

TEST_F(PasswordResetTest, AMailThatIsNotSentIsAnError) {
  StandIn broken;
  // The message imitates a reply that repeats part of the mail. The user has to get the general
  // error without any of it.
  broken.answer("POST", "/emails", {.status = 422, .body = R"({"name":"validation_error","message":"?token=..."})"});
  server.state->email.base_url = broken.url();
  auto error = R"(500 {"success":false,"kind":"Internal"})";
  EXPECT_EQ(ask_for_code("ann"), error);
  // One reset times one job: both rows stay although the mail was refused.
  EXPECT_EQ(rows<int>("SELECT COUNT(*) FROM user_password_resets JOIN mail_dispatch_jobs"), std::vector{1});

  server.state->email.base_url = mail.url();
  make_user(server.db, {.username = "eve", .email_address = "eve@example.com\nBcc: all@example.com"});
  EXPECT_EQ(ask_for_code("eve"), error);
  EXPECT_THAT(mail.requests(), testing::IsEmpty());
}

// ---- Changing the account ----

TEST_F(AccountsTest, UsersChangeTheirNameAddressAndPassword) {
  auto ann = make_user(server.db, {.username = "ann"});
  make_user(server.db, {.username = "ben", .email_address = "ben@example.com"});
  auto by_ann = server.signed_in(ann);
  auto refused = [](std::string_view why) {
    return fmt::format(R"(400 {{"success":false,"error_code":400,"error_code_str":"Bad Request","message":"{}"}})",
                       why);
  };
  // The cases build on each other, because they all change ann's account. Those without an outcome
  // of their own expect success. " abcde " counts as five characters without its spaces, and its
  // length is reported before the mismatch with x.
  struct {
    std::string_view path, body;
    std::string outcome = R"(200 {"success":true})";
  } cases[] = {
      {"edit_email", R"({"email_address":"a@@b.c"})", refused("bad email: email address must contain exactly one @")},
      {"edit_email", R"({"email_address":"a\r@b.c"})",
       refused("bad email: email address cannot contain control characters")},
      {"edit_email", R"({"email_address":"BEN@example.com"})", refused("email address is already in use")},
      {"edit_email", R"({"email_address":" Ann@New.example\u200b "})"},
      {"edit_username", R"({"display_name":"ab"})", refused("bad username: username is too short")},
      {"edit_username", R"({"display_name":"User_ann"})", refused("bad username: Username can't start with 'user_'.")},
      {"edit_username", R"({"display_name":"admin"})", refused("username is reserved")},
      {"edit_username", R"({"display_name":"wetback"})", refused("username contains slurs")},
      {"edit_username", R"({"display_name":"BEN"})", refused("username is taken")},
      {"edit_username", R"({"display_name":" Anna "})"},
      {"change_password", R"({"password":" abcde ","password_confirmation":"x"})", refused("password is too short")},
      {"change_password", R"({"password":"abcdef","password_confirmation":"x"})", refused("passwords do not match")},
      {"change_password", R"({"password":" new secret ","password_confirmation":"new secret"})"},
  };
  for (const auto& c : cases) {
    auto path = fmt::format("/v1/user/{}", c.path);
    // Invalid input is reported even without a session, but a name or address that is taken is not.
    bool is_checked_first = c.outcome.starts_with("400") && !c.body.contains("BEN");
    // Each body is sent twice, first without a session. That first request must not change
    // anything, or the second one would meet an account in another state.
    EXPECT_THAT(post(path, std::string(c.body)), StartsWith(is_checked_first ? c.outcome : "401")) << c.body;
    EXPECT_EQ(post(path, std::string(c.body), by_ann), c.outcome) << c.body;
  }
  // The pattern finds the user under the old name as well as the new one, so a failed rename shows
  // up as a wrong row and not as an empty result. The address has lost its spaces and the
  // zero-width space.
  EXPECT_EQ(rows(R"(SELECT CONCAT_WS(' ', username, display_name, email_address, password_version)
                    FROM users WHERE username LIKE 'ann%')"),
            std::vector<std::string>{"anna Anna ann@new.example 2"});
  EXPECT_THAT(log_in("anna", "new secret"), signed_in);
}

TEST_F(AccountsTest, AStaleSessionSeesNothingOfTheNextOwnerOfItsName) {
  auto ann = make_user(server.db, {.username = "ann"}), ben = make_user(server.db, {.username = "ben"});
  // Each user owns a private file and a private model with a telling title, so a title in a list
  // shows whose private entries the viewer was allowed to see.
  for (const auto& [owner, title] : {std::pair(ann, "Ann's"), {ben, "Ben's"}}) {
    make_media_file(
        server.db,
        {{"maybe_creator_user_token", owner}, {"creator_set_visibility", "private"}, {"maybe_title", title}});
    server.db.insert("model_weights", {{"token", fmt::format("weight_{}", owner)},
                                       {"title", title},
                                       {"weights_type", "rvc_v2"},
                                       {"weights_category", "voice_conversion"},
                                       {"creator_user_token", owner},
                                       {"creator_set_visibility", "private"}});
  }
  auto by_ann = server.signed_in(ann), by_ann_elsewhere = server.signed_in(ann), by_ben = server.signed_in(ben);
  // Puts the session of the second device into the cache. Changing the name on the first device doesn't remove it.
  EXPECT_THAT(server.ask("GET", "/v1/session", by_ann_elsewhere).body, HasSubstr(R"("username":"ann")"));
  // The order matters: ann has to give up the name before ben can take it.
  EXPECT_THAT(post("/v1/user/edit_username", R"({"display_name":"Anna"})", by_ann), StartsWith("200"));
  EXPECT_THAT(post("/v1/user/edit_username", R"({"display_name":"Ann"})", by_ben), StartsWith("200"));
  // The second device still goes by the old name, which now belongs to ben. The checks below
  // depend on this state.
  EXPECT_THAT(server.ask("GET", "/v1/session", by_ann_elsewhere).body, HasSubstr(R"("username":"ann")"));

  for (std::string list : {"media_files/list/user/", "media_files/list_v2/user/", "weights/by_user/"}) {
    auto listed = [&](std::string_view name, const http::Headers& viewer) {
      return server.ask("GET", fmt::format("/v1/{}{}", list, name), viewer).body;
    };
    // The cached name equals the name in the path, but the account behind it is ben's. A check
    // that compared names would show ann his private entries. Under anna she still sees her own,
    // although her session doesn't know that name yet.
    EXPECT_THAT(listed("ann", by_ann_elsewhere), HasSubstr(R"("results":[])")) << list;
    EXPECT_THAT(listed("anna", by_ann_elsewhere), HasSubstr("Ann's")) << list;
    EXPECT_THAT(listed("ann", by_ben), HasSubstr("Ben's")) << list;
  }
  // The same rule for writing: the stale name gives no right to edit ben's profile, and the new
  // name gives ann the right to edit hers.
  EXPECT_THAT(post("/v1/user/ann/edit_profile", "{}", by_ann_elsewhere), StartsWith("401"));
  EXPECT_THAT(post("/v1/user/anna/edit_profile", "{}", by_ann_elsewhere), StartsWith("200"));
}

// ---- Sessions ----

TEST_F(AccountsTest, ShowsWhoIsSignedInUntilTheyLogOut) {
  auto ann = make_user(server.db, {.username = "ann",
                                   .role = "none",
                                   .columns = {{"email_gravatar_hash", "hash"},
                                               {"email_is_synthetic", true},
                                               {"email_confirmed_by_google", true},
                                               {"maybe_feature_flags", "api_key,studio,none"}}});
  auto by_ann = server.signed_in(ann);
  // Cuts off the 8 characters of "session=" to get the signed session by itself.
  auto signed_session = std::string(by_ann.get("Cookie")->substr(8));
  auto signed_out = R"({"success":true,"logged_in":false,"user":null})";

  auto first = server.ask("GET", "/v1/session");
  EXPECT_EQ(first.body, signed_out);
  auto visitor = std::string(first.headers.get("Set-Cookie").value_or(""));
  EXPECT_THAT(visitor, StartsWith("visitor="));
  auto visitor_cookie = visitor.substr(0, visitor.find(';'));
  // A browser that sends its visitor cookie back gets no new one. The text was cut at the first
  // semicolon because the attributes after it aren't part of what a browser returns.
  EXPECT_FALSE(server.ask("GET", "/session", {{"Cookie", visitor_cookie}}).headers.get("Set-Cookie"));

  auto info = server.ask("GET", "/v1/session", by_ann).body;
  EXPECT_THAT(info,
              StartsWith(fmt::format(
                  R"({{"success":true,"logged_in":true,"user":{{"core_info":{{"user_token":"{0}","username":"ann",)"
                  R"("display_name":"Ms ann","gravatar_hash":"hash","default_avatar":{{"image_index":)",
                  ann)));
  // The address is synthetic, so it counts as not set, yet the confirmation by Google counts as
  // one. The stored flags "api_key,studio,none" come back in another order and without none.
  EXPECT_THAT(info, HasSubstr(R"("onboarding":{"email_not_set":true,"email_not_confirmed":false,)"
                              R"("password_not_set":false,"username_not_customized":false},"can_access_studio":true,)"
                              R"("maybe_feature_flags":["studio","api_key"],"murmela_plan":"free",)"
                              R"("lumora_stream_plan":"free","can_use_tts":false,)"));

  EXPECT_EQ(server.ask("GET", "/v1/session_token").body, R"({"maybe_signed_session":null})");
  // The signed session is accepted from the cookie as well as from a header named session.
  for (const auto& credential : {by_ann, http::Headers{{"session", signed_session}}})
    EXPECT_EQ(server.ask("GET", "/v1/session_token", credential).body,
              fmt::format(R"({{"maybe_signed_session":"{}"}})", signed_session));

  // One character too many breaks the signature. The endpoints answer this with different
  // statuses, and the forged logout must not end the real session, which the last of these checks
  // confirms.
  auto forged = http::Headers{{"Cookie", "session=" + signed_session + "x"}};
  EXPECT_EQ(server.ask("GET", "/v1/session", forged).status, 401);
  EXPECT_EQ(server.ask("GET", "/v1/session_token", forged).status, 500);
  EXPECT_EQ(server.ask("POST", "/v1/logout", forged).status, 500);
  EXPECT_EQ(server.ask("GET", "/v1/session", by_ann).body, info);

  // Logging out twice, or without a session, also succeeds and removes the cookie. Ann's session
  // is over after the first round and stays so.
  for (const auto& headers : {by_ann, by_ann, http::Headers()}) {
    auto response = server.ask("POST", "/v1/logout", headers);
    EXPECT_EQ(response.body, R"({"success":true})");
    EXPECT_THAT(std::string(response.headers.get("Set-Cookie").value_or("")),
                MatchesRegex("session=; HttpOnly; SameSite=Lax; Path=/; Max-Age=0; Expires=.*"));
    EXPECT_EQ(server.ask("GET", "/v1/session", by_ann).body, signed_out);
  }
}

TEST_F(AccountsTest, ALogoutAlsoRemovesACookieFromBeforeThereWasADomain) {
  // Browsers treat a cookie with a Domain and one without as two different cookies, so each needs
  // its own header to expire. The first header removes the current cookie, the second the one
  // without a domain.
  server.state->session_cookies = {*JwtSigner::from_secret("a secret of the tests"), {.domain = "example.com"}};
  auto response = server.ask("POST", "/v1/logout");
  auto cookies = response.headers.all("Set-Cookie");
  ASSERT_EQ(cookies.size(), 2);
  EXPECT_THAT(cookies[0], HasSubstr("Path=/; Domain=example.com; Max-Age=0;"));
  EXPECT_THAT(cookies[1], HasSubstr("Path=/; Max-Age=0;"));
}

// Doesn't use the fixture, because the settings have to be in the environment before the server is
// constructed, and a fixture would construct its server first.
TEST(SessionCookies, FollowTheSettingsOfOperators) {
  SetEnvironment secure("COOKIE_SECURE", "true"), domain("COOKIE_DOMAIN", "example.com"),
      sites("COOKIE_SITE_DOMAINS", "one.example, two.example");
  TestServer server;
  // api.two.example belongs to a listed site and gets that site's domain with a leading dot.
  // api.example.com is under none of the listed sites and gets COOKIE_DOMAIN. The space after the
  // comma in the list does no harm.
  for (const auto& [host, expected] :
       {std::pair("api.example.com", "example.com"), {"api.two.example", ".two.example"}})
    EXPECT_THAT(std::string(server.ask("POST", "/v1/logout", {{"Host", host}}).headers.get("Set-Cookie").value_or("")),
                HasSubstr(fmt::format("; Secure; Path=/; Domain={};", expected)));
}

TEST_F(AccountsTest, ALogoutThatFailsSaysSo) {
  auto by_ann = server.signed_in(make_user(server.db));
  // Without the column the database can't mark the session as deleted, so the logout fails there.
  // The column gets its name back before the checks.
  must(Transactor(server.db).execute("ALTER TABLE user_sessions RENAME COLUMN deleted_at TO gone"));
  auto response = server.ask("POST", "/v1/logout", by_ann);
  must(Transactor(server.db).execute("ALTER TABLE user_sessions RENAME COLUMN gone TO deleted_at"));
  EXPECT_EQ(response.status, 500);
  // Although the session couldn't be ended in the database, the browser is still told to drop its
  // cookie. The status 500 tells the user that the logout was incomplete.
  EXPECT_THAT(std::string(response.headers.get("Set-Cookie").value_or("")), StartsWith("session=; "));
}

}  // namespace
