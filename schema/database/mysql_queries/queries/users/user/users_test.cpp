#include "schema/database/mysql_queries/queries/users/user/users.h"

#include <gmock/gmock.h>

#include "lib/hashing/hashing.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

class UsersTest : public testing::Test {
 protected:
  template <class T>
  T column(const UserToken& user, std::string_view name) {
    return must(Transactor(db).fetch_one<T>(fmt::format("SELECT {} FROM users WHERE token = ?", name), user));
  }
  TestDatabase db;
};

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
  auto stored = [&](const GenericCreateAccountArgs& account) {
    auto created = create_account_generic(db, account).value();
    auto row = must(Transactor(db).fetch_one<StoredAccount>("SELECT * FROM users WHERE token = ?", created.token));
    EXPECT_EQ(row.id, created.id);
    row.id = 0;
    return debug(row);
  };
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

TEST_F(UsersTest, TellsWhatIsTaken) {
  using enum CreateAccountError;
  make_user(db, {.username = "josé", .email_address = "username@example.com"});
  auto create = [&](std::string username, std::string email_address) {
    return create_account_generic(db, {.username = username, .email_address = email_address});
  };
  EXPECT_EQ(create("JOSÉ", "new@example.com").error(), UsernameIsTaken);
  EXPECT_EQ(create("ann", "username@example.com").error(), EmailIsTaken);
  EXPECT_EQ(create(std::string(300, 'x'), "new@example.com").error(), CreateAccountError::DatabaseError);
  EXPECT_TRUE(create("jose", "new@example.com"));  // an accent makes another name
}

TEST_F(UsersTest, LoginFindsEveryAccount) {
  make_user(db, {.username = "ben"});
  auto ann = make_user(db, {.username = "ann",
                            .columns = {{"password_hash", "*"},
                                        {"password_version", 3'000'000'000u},
                                        {"is_banned", 2},
                                        {"maybe_feature_flags", ""},
                                        {"user_deleted_at", "2024-05-01 12:00:00"}}});
  for (const auto& user : {must(lookup_user_for_login_by_username(db, "ann")),
                           must(lookup_user_for_login_by_email(db, "ann@example.com"))}) {
    ASSERT_TRUE(user);
    EXPECT_EQ(debug(*user), fmt::format("UserRecordForLogin {{ token: {}, username: \"ann\", display_name: \"ann\", "
                                        "username_is_not_customized: false, email_address: \"ann@example.com\", "
                                        "password_hash: \"*\", password_version: 3000000000, is_banned: true, "
                                        "maybe_feature_flags: Some(\"\") }}",
                                        debug(ann)));
  }
  EXPECT_FALSE(must(lookup_user_for_login_by_username(db, " ann")));
  EXPECT_FALSE(must(lookup_user_for_login_by_email(db, "ann")));
}

}  // namespace
}  // namespace mysql_queries
