/*
 * Takes one Google account through insertion, a rejected duplicate, an update and the deletion of
 * its user. The steps share one database and build on each other, so their order matters.
 */
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

TEST(GoogleSignInAccounts, SubjectHasOneAccount) {
  TestDatabase db;
  make_user(db, {.username = "ann"});
  GoogleSignInClaims claims{.subject = "1234",
                            .email_address = "Ann@Example.org",
                            .is_email_verified = true,
                            .maybe_locale = "de",
                            .maybe_name = "Ann B",
                            .maybe_given_name = "Ann",
                            .maybe_family_name = "B"};
  // The token must be the one that `make_user` gives to "ann", since the lookup below finds the
  // username through it.
  must(insert_google_sign_in_account(db, claims, UserToken("user_ann"), "10.0.0.1"));
  // Passing no user shows that the subject alone makes the row a duplicate. The link to user_ann
  // checked below must survive this attempt.
  auto again = insert_google_sign_in_account(db, claims, {}, "10.0.0.1");
  ASSERT_FALSE(again);
  EXPECT_EQ(again.error().duplicate_key(), "subject");

  auto account = must(get_google_sign_in_account_by_subject(db, "1234"));
  ASSERT_TRUE(account);
  EXPECT_EQ(account->maybe_user_token, UserToken("user_ann"));
  EXPECT_EQ(account->email_address, "Ann@Example.org");
  EXPECT_TRUE(account->is_email_verified);
  EXPECT_EQ(account->maybe_locale, "de");
  EXPECT_EQ(account->maybe_name, "Ann B");
  EXPECT_EQ(account->maybe_given_name, "Ann");
  EXPECT_EQ(account->maybe_family_name, "B");
  EXPECT_EQ(account->maybe_username, "ann");
  EXPECT_EQ(account->maybe_user_display_name, "Ms ann");
  EXPECT_EQ(account->username_is_not_customized, false);

  // The update replaces the claims instead of merging them: the omitted email address becomes NULL
  // and the omitted `is_email_verified` becomes false.
  must(update_google_sign_in_account(db, {.subject = "1234", .maybe_name = "Ann C"}, "10.0.0.2"));
  must(Transactor(db).execute("DELETE FROM users"));
  account = must(get_google_sign_in_account_by_subject(db, "1234"));
  ASSERT_TRUE(account);
  EXPECT_EQ(account->email_address, std::nullopt);
  EXPECT_FALSE(account->is_email_verified);
  EXPECT_EQ(account->maybe_name, "Ann C");
  EXPECT_EQ(account->maybe_username, std::nullopt);
  EXPECT_EQ(account->username_is_not_customized, std::nullopt);
  // CONCAT_WS skips NULLs, so a missing address would shorten the string. The version is 1 after
  // one update.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(
                "SELECT CONCAT_WS(' ', ip_address_creation, ip_address_update, version) FROM google_sign_in_accounts")),
            "10.0.0.1 10.0.0.2 1");
  // A mere prefix of the stored subject "1234" must not match.
  EXPECT_FALSE(must(get_google_sign_in_account_by_subject(db, "123")));
}

}  // namespace
}  // namespace mysql_queries
