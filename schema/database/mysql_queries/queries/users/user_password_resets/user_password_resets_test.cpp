/*
 * Runs codes through creation, lookup and redemption against a test database. The fixture's redeem
 * does the lookup and the password change in one transaction, as a caller would, and reports
 * whether the code was accepted. The tests then read the tables directly to check what was stored.
 */
#include "schema/database/mysql_queries/queries/users/user_password_resets/user_password_resets.h"

#include <gtest/gtest.h>

#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

class UserPasswordResetsTest : public testing::Test {
 protected:
  void create(const UserToken& user, const char* code, uint32_t password_version) {
    must(create_password_reset(db, user, code, password_version, "10.0.0.1"));
  }
  // Returns true if the code was valid.
  bool redeem(const char* code) {
    // An unknown or invalid code returns false before anything is written, while a database error
    // fails the test through must.
    return must(db.pool().transaction([&](mysql::Transaction& transaction) -> Result<bool, DatabaseError> {
      auto reset = TRY(lookup_password_reset_request(transaction, code));
      if (!reset) return false;
      TRY(change_password_from_password_reset(transaction, *reset, "new hash", "10.0.0.2"));
      return true;
    }));
  }
  // Googletest builds a new fixture for each test, so codes and users don't carry over from one
  // test to the next.
  TestDatabase db;
};

TEST_F(UserPasswordResetsTest, ACodeWorksOnceAndConfirmsTheAddress) {
  auto ben = make_user(db, {.username = "ben", .columns = {{"password_version", 7}, {"password_hash", "old hash"}}});
  // This code is never redeemed. It gives ben an open reset at the same password version as ann's,
  // so an update that reached too many rows would show in his password hash below.
  create(ben, "code_of_ben", 7);
  auto ann = make_user(db, {.username = "ann",
                            .columns = {{"password_version", 7},
                                        {"email_is_synthetic", true},
                                        {"is_without_password", true},
                                        {"is_temporary", true}}});
  // Both codes are made for version 7. Redeeming the first raises ann's version to 8, which
  // invalidates the second although it is neither redeemed nor expired.
  create(ann, "first_code", 7);
  create(ann, "second_code", 7);
  EXPECT_FALSE(redeem("no_code"));
  EXPECT_TRUE(redeem("first_code"));
  EXPECT_FALSE(redeem("first_code"));
  EXPECT_FALSE(redeem("second_code"));  // the password has changed since

  // The join yields one row for each of ann's two resets, and only the redeemed one passes the
  // conditions, hence a count of 1. The versions of 1 show that the user and the reset were each
  // updated once, and the failed attempts changed nothing.
  auto changed = must(Transactor(db).fetch_one<int>(R"(
      SELECT COUNT(*)
      FROM users JOIN user_password_resets AS pw ON pw.user_token = users.token
      WHERE users.token = ?
        AND pw.is_redeemed AND pw.ip_address_redemption = '10.0.0.2' AND pw.version = 1
        AND pw.expires_at = pw.created_at + INTERVAL 3 HOUR
        AND users.password_hash = 'new hash' AND users.password_version = 8 AND users.version = 1
        AND users.ip_address_last_update = '10.0.0.2'
        AND users.email_confirmed AND NOT users.email_is_synthetic
        AND NOT users.is_without_password AND NOT users.is_temporary)",
                                                    ann));
  EXPECT_EQ(changed, 1);
  EXPECT_EQ(must(lookup_user_for_login(db, "ben"))->password_hash, "old hash");
}

TEST_F(UserPasswordResetsTest, CodesAreKeptAsDigests) {
  create(make_user(db), "the_code", 0);
  // MySQL computes the expected digest itself, so this also pins the stored format: SHA-256 as
  // hexadecimal text.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>("SELECT public_reset_token FROM user_password_resets")),
            must(Transactor(db).fetch_one<std::string>("SELECT SHA2('the_code', 256)")));
}

TEST_F(UserPasswordResetsTest, ExpiredCodesAndBannedUsersAreRejected) {
  create(make_user(db, {.columns = {{"is_banned", true}}}), "banned", 0);
  EXPECT_FALSE(redeem("banned"));
  create(make_user(db), "late", 0);
  // The lookup demands an expiry later than NOW(), so the code is rejected even if it runs within
  // the same second.
  must(Transactor(db).execute("UPDATE user_password_resets SET expires_at = NOW()"));
  EXPECT_FALSE(redeem("late"));
}

}  // namespace
}  // namespace mysql_queries
