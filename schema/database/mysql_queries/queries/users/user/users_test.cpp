/*
 * Runs the account queries against a test database and checks both what they return and what they
 * leave in the tables. Most tests insert accounts with make_user(), call a query, and read the
 * result back through column(), often as several columns joined by CONCAT_WS so that one
 * comparison covers them all. GoogleTest builds a new fixture for each test. Tests about locks,
 * commits or failures inside a transaction begin one on the pool, while the others pass the
 * database directly.
 */
#include "schema/database/mysql_queries/queries/users/user/users.h"

#include <gmock/gmock.h>

#include <thread>

#include "lib/hashing/hashing.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

class UsersTest : public testing::Test {
 protected:
  // Reads one value from one account's row. The name is pasted into the SELECT, so it can be a
  // whole SQL expression, even with subqueries that refer to users.token. Only the token is bound.
  // Use an optional T where the value can be NULL.
  template <class T>
  T column(const UserToken& user, std::string_view name) {
    return must(Transactor(db).fetch_one<T>(fmt::format("SELECT {} FROM users WHERE token = ?", name), user));
  }
  TestDatabase db;
};

// The columns that a new account is expected to fill. Signup source and method are plain text
// here, so the test checks the stored spelling, such as "lumora", and not just that an enum
// survives the round trip.
struct StoredAccount {
  uint64_t id;
  std::string username, display_name, email_address, email_gravatar_hash, password_hash, profile_markdown,
      profile_rendered_html, user_role_slug, ip_address_creation, ip_address_last_login, ip_address_last_update;
  bool email_confirmed, email_confirmed_by_google, email_is_synthetic, username_is_generated,
      username_is_not_customized, is_temporary, is_without_password, was_eagerly_provisioned;
  std::optional<std::string> maybe_feature_flags, maybe_source, maybe_signup_method, maybe_referral_url,
      maybe_landing_url, maybe_referral_partner, maybe_referral_user_token;
};

TEST_F(UsersTest, StoresANewAccount) {
  // Creates an account and returns its stored row as text. The database assigns the id, so it is
  // checked against the returned one and then set to 0, which is what the expected rows contain.
  auto stored = [&](const GenericCreateAccountArgs& account) {
    auto created = create_account_generic(db, account).value();
    auto row = must(Transactor(db).fetch_one<StoredAccount>("SELECT * FROM users WHERE token = ?", created.token));
    EXPECT_EQ(row.id, created.id);
    row.id = 0;
    return debug(row);
  };
  // Fields that aren't named are empty, false or nullopt, and the comparison covers these too. For
  // example, the landing URL below is only white space and must be stored as NULL.
  StoredAccount expected{.username = "ann",
                         .display_name = "Ann",
                         .email_address = "ann@example.com",
                         .email_gravatar_hash = email_to_gravatar_hash("ann@example.com"),
                         .password_hash = "$2b$12$x",
                         .user_role_slug = "user",
                         .ip_address_creation = "10.0.0.1",
                         .ip_address_last_login = "10.0.0.1",
                         .ip_address_last_update = "10.0.0.1",
                         .maybe_source = "lumora",
                         .maybe_signup_method = "email_password",
                         .maybe_referral_partner = " partner ",
                         .maybe_referral_user_token = "user_ben"};
  // The limit counts characters, not bytes: 255 times "é" is 510 bytes in UTF-8. The input has a
  // space before them and "more " after them. Cutting before trimming would leave the space and
  // 254 letters, so the URL must be trimmed first. The referral partner keeps its spaces.
  for (int i = 0; i < 255; ++i) expected.maybe_referral_url = expected.maybe_referral_url.value_or("") + "é";
  EXPECT_EQ(stored({.signup_method = UserSignupMethod::EmailPassword,
                    .username = "ann",
                    .email_address = "ann@example.com",
                    .display_name = "Ann",
                    .password_hash = "$2b$12$x",
                    .ip_address = "10.0.0.1",
                    .maybe_signup_source = UserSignupSource::Lumora,
                    .maybe_referral_url = " " + *expected.maybe_referral_url + "more ",
                    .maybe_landing_url = " \t",
                    .maybe_referral_partner = " partner ",
                    .maybe_referral_user_token = UserToken("user_ben")}),
            debug(expected));

  // Assigning the whole struct drops everything expected of Ann. An account made by Google sign-in
  // has a generated, uncustomized name and no password, and its hash is the default "*".
  expected = {.username = "ben",
              .email_address = "ben@example.com",
              .email_gravatar_hash = email_to_gravatar_hash("ben@example.com"),
              .password_hash = "*",
              .user_role_slug = "user",
              .email_confirmed_by_google = true,
              .username_is_generated = true,
              .username_is_not_customized = true,
              .is_without_password = true,
              .maybe_feature_flags = "studio",
              .maybe_signup_method = "google_sign_in"};
  EXPECT_EQ(stored({.signup_method = UserSignupMethod::GoogleSignIn,
                    .username = "ben",
                    .email_address = "ben@example.com",
                    .email_confirmed_by_google = true,
                    .maybe_feature_flags = "studio"}),
            debug(expected));

  // Only the differences from Ben are set, so the generated name and the missing password are
  // expected here as well. An account from a Stripe checkout is also temporary and has a synthetic
  // address.
  expected.username = "cai";
  expected.email_address = "cai@example.com";
  expected.email_gravatar_hash = email_to_gravatar_hash("cai@example.com");
  expected.email_confirmed_by_google = false;
  expected.email_is_synthetic = expected.is_temporary = expected.was_eagerly_provisioned = true;
  expected.maybe_feature_flags = std::nullopt;
  expected.maybe_signup_method = "stripe_checkout";
  EXPECT_EQ(
      stored(
          {.signup_method = UserSignupMethod::StripeCheckout, .username = "cai", .email_address = "cai@example.com"}),
      debug(expected));
}

TEST_F(UsersTest, ReportsWhetherNameOrAddressIsTaken) {
  using enum CreateAccountError;
  // The address contains the word "username" on purpose of the check below: MySQL quotes the
  // duplicate value in its message, so searching that message for "username" would blame the name
  // when the address is taken.
  make_user(db, {.username = "josé", .email_address = "username@example.com"});
  auto create = [&](std::string username, std::string email_address) {
    return create_account_generic(db, {.username = username, .email_address = email_address});
  };
  // Letter case doesn't make a name new, not even in an accented letter.
  EXPECT_EQ(create("JOSÉ", "new@example.com").error(), UsernameIsTaken);
  EXPECT_EQ(create("ann", "username@example.com").error(), EmailIsTaken);
  // A name of 300 characters fails in the database without being a duplicate, so it must not be
  // reported as taken.
  EXPECT_EQ(create(std::string(300, 'x'), "new@example.com").error(), CreateAccountError::DatabaseError);
  EXPECT_TRUE(create("jose", "new@example.com"));  // names that differ in an accent are different
}

TEST_F(UsersTest, LoginFindsEveryAccount) {
  make_user(db, {.username = "ben"});
  // Values that are easily damaged on the way: 3,000,000,000 is above 2,147,483,647, the largest
  // signed 32-bit number, a ban flag of 2 must still read as true, and empty feature flags must
  // not turn into missing ones.
  auto ann = make_user(db, {.username = "ann",
                            .columns = {{"password_hash", "*"},
                                        {"password_version", 3'000'000'000u},
                                        {"is_banned", 2},
                                        {"maybe_feature_flags", ""},
                                        {"user_deleted_at", "2024-05-01 12:00:00"}}});
  // All four lookups must give the same record, although the account is both banned and deleted.
  // The last two pass a name and an address the way a user might type them.
  for (const auto& user :
       {must(lookup_user_for_login(db, "ann")), must(lookup_user_for_login_by_email(db, "ann@example.com")),
        must(lookup_user_for_login(db, " ANN ")), must(lookup_user_for_login(db, "Ann@Example.com"))}) {
    ASSERT_TRUE(user);
    EXPECT_EQ(debug(*user), fmt::format("UserRecordForLogin {{ token: {}, username: \"ann\", display_name: \"Ms ann\", "
                                        "username_is_not_customized: false, email_address: \"ann@example.com\", "
                                        "password_hash: \"*\", password_version: 3000000000, is_banned: true, "
                                        "maybe_feature_flags: Some(\"\") }}",
                                        debug(ann)));
  }
  // White space is dropped around the name but not inside it, and a blank input finds nobody. The
  // lookup by address doesn't fall back to user names.
  EXPECT_FALSE(must(lookup_user_for_login(db, "a nn")));
  EXPECT_FALSE(must(lookup_user_for_login(db, " ")));
  EXPECT_FALSE(must(lookup_user_for_login_by_email(db, "ann")));
}

TEST_F(UsersTest, AddressesThatLookAlikeBelongToDifferentAccounts) {
  // These contain a zero-width space, a soft hyphen and a full-width "a". Unicode collations can
  // treat such strings as equal to the plain address, which would mix up the accounts.
  const char* const like_anns[] = {"ann\u200b@example.com", "ann@exam\u00adple.com", "\uff41nn@example.com"};
  std::vector<UserToken> others;
  for (const std::string address : like_anns)
    others.push_back(make_user(db, {.email_address = address, .columns = {{"email_confirmed", true}}}));
  // This succeeds only if none of the addresses above counts as the same as the plain one.
  auto ann = create_account_generic(db, {.username = "ann", .email_address = "ann@example.com"}).value().token;
  for (size_t i = 0; i < others.size(); ++i) {
    EXPECT_EQ(must(lookup_user_for_login_by_email(db, like_anns[i]))->token, others[i]);
    EXPECT_EQ(must(lookup_user_for_login(db, like_anns[i]))->token, others[i]);
    EXPECT_EQ(must(lookup_user_for_moderation_by_email(db, like_anns[i]))->user_token, others[i]);
    must(update_email(db, others[i], fmt::format("{}@example.com", i), "10.0.0.1"));
    EXPECT_FALSE(column<bool>(others[i], "email_confirmed"));
  }
  // The last input has invisible direction marks outside its spaces, so trimming has to remove the
  // marks and then go on with the spaces inside them.
  for (auto typed : {"ann@example.com", "Ann@Example.COM ", "\u202a ann@example.com \u202c"}) {
    EXPECT_EQ(must(lookup_user_for_login(db, typed))->token, ann) << typed;
    EXPECT_EQ(must(lookup_user_for_moderation_by_email(db, typed))->user_token, ann) << typed;
  }
}

TEST_F(UsersTest, FindsAccountsByNameAndToken) {
  make_user(db, {.username = "ben"});
  auto ann = make_user(db, {.username = "ann", .columns = {{"username_is_generated", true}, {"is_banned", true}}});
  auto gone = make_user(db, {.username = "gone", .columns = {{"user_deleted_at", "2024-05-01 12:00:00"}}});
  EXPECT_EQ(must(get_user_token_by_username(db, "ANN")), ann);
  EXPECT_EQ(must(get_user_token_by_username(db, "gone")), gone);
  // This lookup ignores letter case but doesn't trim, unlike the ones for login and moderation.
  EXPECT_EQ(must(get_user_token_by_username(db, " ann")), std::nullopt);
  EXPECT_EQ(debug(must(get_username_by_user_token(db, ann))),
            "Some(UserNames { username: \"ann\", display_name: \"Ms ann\", username_is_generated: true, "
            "username_is_not_customized: false })");
  EXPECT_FALSE(must(get_username_by_user_token(db, gone)));

  for (const auto& found : {must(lookup_user_for_moderation_by_email(db, " Ann@Example.com ")),
                            must(lookup_user_for_moderation_by_username(db, "\tANN")),
                            must(lookup_user_for_moderation_by_token(db, ann.text))}) {
    ASSERT_TRUE(found);
    EXPECT_EQ(found->user_token, ann);
    EXPECT_TRUE(found->is_banned);
  }
  EXPECT_FALSE(must(lookup_user_for_moderation_by_email(db, "gone@example.com")));
  EXPECT_FALSE(must(lookup_user_for_moderation_by_username(db, "gone")));
  EXPECT_FALSE(must(lookup_user_for_moderation_by_token(db, gone.text)));
  // A token must match exactly. Only addresses and names are trimmed.
  EXPECT_FALSE(must(lookup_user_for_moderation_by_token(db, " " + ann.text)));
}

// Joins the rows of a page in their order, so that one comparison checks content and order. An
// account becomes "b ", and a subscription becomes "b:b1 ".
template <class Row>
std::string usernames(const NewestFirstPage<Row>& page) {
  std::string names;
  for (const Row& row : page.rows) {
    // This must be decided at compile time, because each branch uses fields that the other row
    // type lacks.
    if constexpr (requires { row.user; }) names += row.user.username + ":" + row.subscription_product_slug + " ";
    else names += row.username + " ";
  }
  return names;
}

TEST_F(UsersTest, StaffPageThroughTheNewestAccounts) {
  for (const char* name : {"a", "b", "c", "d"}) make_user(db, {.username = name});
  // The deleted account is the newest one. It must neither be listed nor take up a place on the
  // first page.
  make_user(db, {.username = "gone", .columns = {{"mod_deleted_at", "2024-05-01 12:00:00"}}});
  auto newest = must(list_users_by_signup_date_for_moderation(db, std::nullopt, 2));
  EXPECT_EQ(usernames(newest), "d c ");
  // The cursor is the id of the last row shown, here c, and the next page continues with older
  // accounts.
  ASSERT_EQ(newest.maybe_next_cursor, newest.rows[1].id);
  auto last = must(list_users_by_signup_date_for_moderation(db, newest.maybe_next_cursor, 2));
  EXPECT_EQ(usernames(last), "b a ");
  // The second page is full, but nothing follows it, so a full page alone must not produce a
  // cursor.
  EXPECT_FALSE(last.maybe_next_cursor);

  // Four live accounts and the deleted one.
  EXPECT_EQ(must(list_users(db)).size(), 5);
  // A source that the enum doesn't know makes the whole list fail, instead of silently leaving out
  // the account.
  must(Transactor(db).execute("UPDATE users SET maybe_source = 'elsewhere' WHERE username = 'a'"));
  EXPECT_FALSE(list_users_by_signup_date_for_moderation(db, std::nullopt, 9));
}

TEST_F(UsersTest, NoSubscriptionIsLostBetweenTwoPages) {
  // The account "none" never gets a subscription, so it must not appear although it lies between b
  // and c.
  for (const char* name : {"a", "b", "none", "c"}) make_user(db, {.username = name});
  make_user(db, {.username = "gone", .columns = {{"user_deleted_at", "2024-05-01 12:00:00"}}});
  for (const char* subscription : {"c1", "a1", "b1", "b2", "b3", "gone1"}) {
    std::string_view slug = subscription;
    // All but the last character is the owner's name: "b2" belongs to b, and "gone1" to gone.
    auto user = must(get_user_token_by_username(db, slug.substr(0, slug.size() - 1)));
    db.insert("user_subscriptions", {{"user_token", user}, {"subscription_product_slug", slug}});
  }
  auto page = [&](std::optional<uint64_t> cursor, uint32_t page_size) {
    return must(list_subscribing_users_by_signup_date_for_moderation(db, cursor, page_size));
  };
  // Cut strictly after two rows, this page would end at b1. The next page starts after account b,
  // so b2 and b3 would never be shown.
  auto first = page(std::nullopt, 2);
  EXPECT_EQ(usernames(first), "c:c1 b:b1 b:b2 b:b3 ");
  auto second = page(first.maybe_next_cursor, 2);
  EXPECT_EQ(usernames(second), "a:a1 ");
  EXPECT_FALSE(second.maybe_next_cursor);
  // The live accounts have exactly five subscriptions, which fill this page and leave nothing for
  // another.
  EXPECT_FALSE(page(std::nullopt, 5).maybe_next_cursor);
}

TEST_F(UsersTest, ANewAddressIsNotConfirmed) {
  make_user(db, {.username = "ben"});
  auto ann = make_user(
      db, {.username = "ann",
           .columns = {{"email_confirmed", true}, {"email_confirmed_by_google", true}, {"email_is_synthetic", true}}});
  // Saving the address that the account already has keeps both confirmations.
  must(update_email(db, ann, "ann@example.com", "10.0.0.1"));
  EXPECT_EQ(column<std::string>(ann, "CONCAT_WS(' ', email_confirmed, email_confirmed_by_google)"), "1 1");
  must(update_email(db, ann, "new@example.com", "10.0.0.2"));
  // The version is 2 because the save without a new address counted as well.
  EXPECT_EQ(column<std::string>(ann,
                                "CONCAT_WS(' ', email_address, email_gravatar_hash, email_confirmed, "
                                "email_confirmed_by_google, email_is_synthetic, ip_address_last_update, version)"),
            fmt::format("new@example.com {} 0 0 0 10.0.0.2 2", email_to_gravatar_hash("new@example.com")));
  EXPECT_TRUE(update_email(db, ann, "ben@example.com", "10.0.0.2").error().is_already_in_use());
  // An address that is too long is a different failure from one that is taken, and callers can
  // tell them apart.
  EXPECT_FALSE(update_email(db, ann, std::string(300, 'x'), "10.0.0.2").error().is_already_in_use());
  EXPECT_TRUE(update_email(db, UserToken("user_none"), "other@example.com", "10.0.0.2"));
}

TEST_F(UsersTest, OnlyAPlaceholderAddressIsReplaced) {
  struct Case {
    std::string address;
    bool is_synthetic, is_replaced;
  };
  // The flag alone doesn't decide. The second address looks like the first but isn't marked as
  // synthetic, and the last two are marked but must be kept because of the address itself. Only
  // one case may be replaced, since all of them offer the same new address and two accounts can't
  // share it.
  for (const Case& c : {Case{"x123@placeholder.example", true, true}, Case{"real@placeholder.example", false, false},
                        Case{"ann@YAHOO.com", true, false}, Case{"ann@pineapple.example", true, false}}) {
    auto user = make_user(db, {.email_address = c.address, .columns = {{"email_is_synthetic", c.is_synthetic}}});
    must(maybe_update_email_from_synthetic_value(db.pool(), user, "Real.One@Example.com"));
    // The new address is stored in lower case.
    EXPECT_EQ(column<std::string>(user, "email_address"), c.is_replaced ? "real.one@example.com" : c.address);
    // An unchanged version shows that a kept address wasn't simply saved again.
    EXPECT_EQ(column<int>(user, "version"), c.is_replaced ? 1 : 0);
  }
  EXPECT_EQ(
      maybe_update_email_from_synthetic_value(db.pool(), UserToken("user_none"), "a@example.com").error().message(),
      "User not found for token: user_none");
  auto user = make_user(db, {.columns = {{"email_is_synthetic", true}}});
  // A carriage return inside the new address must make the call fail.
  EXPECT_FALSE(maybe_update_email_from_synthetic_value(db.pool(), user, "a\r@example.com"));
}

TEST_F(UsersTest, KeepsAnAddressThatIsBeingSaved) {
  auto user = make_user(db, {.username = "ann", .columns = {{"email_is_synthetic", true}}});
  // The update inside this open transaction locks the user's row until the commit, so the other
  // thread can't finish its own change before that.
  auto saving = must(db.pool().begin());
  must(update_email(saving, user, "chosen@example.com", "10.0.0.1"));
  std::jthread other([&] { must(maybe_update_email_from_synthetic_value(db.pool(), user, "other@example.com")); });
  // Without this wait, the commit might come before the other thread has even started, and the
  // test would pass without the two ever overlapping.
  wait_for_blocked_statement(db);
  must(saving.commit());
  // The address may be read only after the other thread is done, otherwise a late overwrite would
  // go unnoticed.
  other.join();
  EXPECT_EQ(column<std::string>(user, "email_address"), "chosen@example.com");
}

TEST_F(UsersTest, ChangesOneAccount) {
  // Ben's row comes first, so that an UPDATE with a limit but without its condition would change the wrong account.
  auto ben = make_user(db, {.username = "ben"});
  auto ann = make_user(db, {.username = "ann", .columns = {{"is_without_password", true}}});
  must(update_password(db, ann, "hash", "10.0.0.2"));
  must(set_can_access_studio(db, ann, true));
  must(update_user_record_with_new_stripe_customer_id(db, ann, "cus_1"));
  must(set_user_role(db, ann, "mod"));
  constexpr auto changed =
      "CONCAT_WS(' ', password_hash, password_version, is_without_password, ip_address_last_update, "
      "can_access_studio, maybe_stripe_customer_id, user_role_slug, version)";
  // There are four changes but the version is 3. The password and the customer id each add one
  // through update_user(), so only one of the other two calls raises it.
  EXPECT_EQ(column<std::string>(ann, changed), "hash 1 0 10.0.0.2 1 cus_1 mod 3");
  EXPECT_EQ(column<std::string>(ben, "CONCAT_WS(' ', user_role_slug, version)"), "user 0");
  // An empty optional writes NULL and so removes cus_1, which
  // set_stripe_customer_id_of_user_without_one() would keep.
  must(update_user_record_with_new_stripe_customer_id(db, ann, std::nullopt));
  EXPECT_EQ(column<std::optional<std::string>>(ann, "maybe_stripe_customer_id"), std::nullopt);
}

TEST_F(UsersTest, ChangingTheNameMarksItAsCustomized) {
  auto ann = make_user(db, {.username = "ann", .columns = {{"username_is_not_customized", true}}});
  make_user(db, {.username = "ben"});
  must(update_username(db, ann, "anna", "Anna", "10.0.0.2"));
  EXPECT_EQ(column<std::string>(ann,
                                "CONCAT_WS(' ', username, display_name, username_is_not_customized, "
                                "ip_address_last_update, version)"),
            "anna Anna 0 10.0.0.2 1");
  // The error names the key that was violated, which lets callers tell a taken name from other
  // database errors.
  EXPECT_EQ(update_username(db, ann, "ben", "Ben", "10.0.0.2").error().duplicate_key(), "username");
}

TEST_F(UsersTest, ClaimingAnUnconfirmedAccountEndsItsCredentials) {
  struct Case {
    Columns columns;
    bool is_claimed;
    // Password hash, flags and versions. Then the numbers of live sessions, MCP sessions, API keys, Google identities
    // and approved login challenges.
    std::string expected;
    // Filled in by the first loop, so that the later loops can find the account again.
    UserToken user;
  };
  // Only the second account is both claimed and unconfirmed, so only it loses its password and
  // credentials. The first is never claimed and would reveal a statement that reaches other users.
  // The last two were confirmed before, one of them by Google, and must stay exactly as they were.
  Case cases[] = {{{}, false, "hash 0 0 0 0 1 1 1 1 1"},
                  {{}, true, "* 1 1 1 1 0 0 0 0 0"},
                  {{{"email_confirmed", true}}, true, "hash 0 0 0 0 1 1 1 1 1"},
                  {{{"email_confirmed_by_google", true}}, true, "hash 1 0 0 0 1 1 1 1 1"}};
  std::vector<UserSessionToken> ended, sessions;
  for (auto& [columns, is_claimed, expected, user] : cases) {
    user = make_user(db, {.columns = with_defaults(columns, {{"password_hash", "hash"}})});
    sessions.push_back(make_session(db, user));
    db.insert("mcp_sessions", {{"token", "mcp_" + user.text}, {"user_token", user}});
    db.insert("api_keys", {{"token", "key_" + user.text}, {"owner_user_token", user}});
    db.insert("google_sign_in_accounts", {{"maybe_user_token", user}});
    db.insert("user_login_challenges", {{"status", "approved"}, {"maybe_deciding_user_token", user}});
  }
  // All accounts exist before the first one is claimed, so that damage to a different account
  // would show.
  for (const Case& c : cases) {
    if (!c.is_claimed) continue;
    auto transaction = must(db.pool().begin());
    for (const auto& session : must(claim_unconfirmed_account(transaction, c.user))) ended.push_back(session);
    must(transaction.commit());
  }
  // Index 1 is the session of the second case. No other session may be reported as ended.
  EXPECT_THAT(ended, testing::ElementsAre(sessions[1]));
  // Sessions and API keys count as live while they have no deletion time. Google identities are
  // counted without such a condition, so their rows must be gone or unlinked, and a login
  // challenge must no longer be approved.
  for (const Case& c : cases)
    EXPECT_EQ(column<std::string>(c.user, R"(CONCAT_WS(' ', password_hash, email_confirmed_by_google,
        is_without_password, password_version, version,
        (SELECT COUNT(*) FROM user_sessions WHERE user_token = users.token AND deleted_at IS NULL),
        (SELECT COUNT(*) FROM mcp_sessions WHERE user_token = users.token AND maybe_deleted_at IS NULL),
        (SELECT COUNT(*) FROM api_keys WHERE owner_user_token = users.token AND maybe_deleted_at IS NULL),
        (SELECT COUNT(*) FROM google_sign_in_accounts WHERE maybe_user_token = users.token),
        (SELECT COUNT(*) FROM user_login_challenges
         WHERE maybe_deciding_user_token = users.token AND status = 'approved')))"),
              c.expected);
}

TEST_F(UsersTest, FindsCreditsAndPaymentsOfEveryKind) {
  struct Case {
    std::string_view table, owner_column;
    Columns columns;
    bool is_found = true;
  };
  // An empty wallet is not enough, but one banked or monthly credit is. An incomplete subscription
  // doesn't count as a payment, while a canceled or deleted one does. Spend events count in both
  // namespaces.
  for (const Case& c :
       {Case{"wallets", "owner_user_token", {{"wallet_namespace", "zentile"}}, false},
        Case{"wallets", "owner_user_token", {{"wallet_namespace", "zentile"}, {"banked_credits", 1}}},
        Case{"wallets", "owner_user_token", {{"wallet_namespace", "murmela"}, {"monthly_credits", 1}}},
        Case{"user_subscriptions", "user_token", {{"maybe_stripe_subscription_status", "incomplete"}}, false},
        Case{"user_subscriptions", "user_token", {{"maybe_stripe_subscription_status", "canceled"}}},
        Case{"user_subscriptions", "user_token", {{"deleted_at", "2024-05-01 12:00:00"}}},
        Case{"user_spend_events", "maybe_user_token", {{"payments_namespace", "zentile"}, {"is_production", true}}},
        Case{"user_spend_events", "maybe_user_token", {{"payments_namespace", "murmela"}}},
        Case{"wallets", "owner_user_token", {{"wallet_namespace", "murmela"}}, false}}) {
    auto user = make_user(db);
    // With this additional empty wallet, a query that looks at just one wallet per user could miss
    // the credits in the other.
    make_wallet(db, user, 0);  // users may have several
    auto columns = c.columns;
    // The owner's column has a different name in each table, so it is added to a copy of the
    // case's columns.
    columns.emplace_back(c.owner_column, user);
    db.insert(c.table, columns);
    EXPECT_EQ(must(has_credits_or_payments(db, user)), c.is_found) << c.table << " " << c.columns[0].first;
  }
}

TEST_F(UsersTest, NewFeatureFlagsAreLogged) {
  auto ann = make_user(db);
  // The conditions include the actor, the moderator flag and the IP address, so an entry with
  // wrong details isn't counted and the number stays too low.
  auto logs = [&] {
    return must(Transactor(db).fetch_one<int>(R"(
        SELECT COUNT(*)
        FROM audit_logs
        WHERE entity_type = 'user' AND entity_token = ? AND entity_action = 'edit_features' AND is_actor_moderator
          AND maybe_actor_user_token = 'user_mod' AND actor_ip_address = '10.0.0.1')",
                                              ann));
  };
  UserFeatureFlagsChange change{ann, "studio,hh", UserToken("user_mod"), "10.0.0.1"};
  must(set_user_feature_flags(db.pool(), change));
  EXPECT_EQ(column<std::string>(ann, "maybe_feature_flags"), "studio,hh");
  EXPECT_EQ(logs(), 1);

  // Removing the flags is a change like any other and must be logged too.
  change.maybe_feature_flags = std::nullopt;
  auto transaction = must(db.pool().begin());
  must(set_user_feature_flags(transaction, change));
  must(transaction.commit());
  EXPECT_EQ(column<std::optional<std::string>>(ann, "maybe_feature_flags"), std::nullopt);
  EXPECT_EQ(logs(), 2);

  // If the log can't be written, the change is kept on the pool, but fails in a transaction.
  change = {ann, "hh", UserToken("user_mod"), std::string(300, 'x')};
  // The IP address of 300 characters breaks only the log entry, as the flags are stored in another
  // table.
  EXPECT_TRUE(set_user_feature_flags(db.pool(), change));
  EXPECT_EQ(column<std::string>(ann, "maybe_feature_flags"), "hh");
  auto failing = must(db.pool().begin());
  // The caller gets the error here and can still abandon the transaction, which this test never
  // commits.
  EXPECT_FALSE(set_user_feature_flags(failing, change));
}

}  // namespace
}  // namespace mysql_queries
