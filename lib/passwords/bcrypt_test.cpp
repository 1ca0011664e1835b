/*
 * Checks new hashes, fixed hashes with other prefixes, and stored texts that can't be checked. A
 * wrong password gives the value false, but an unusable hash gives an error, so the tests read
 * value() or error().kind accordingly.
 */
#include "lib/passwords/bcrypt.h"

#include <gtest/gtest.h>

TEST(Bcrypt, ConfirmsOnlyThePasswordThatWasHashed) {
  auto hash = bcrypt_hash_password("correct horse").value();
  EXPECT_TRUE(hash.starts_with("$2b$12$")) << hash;
  EXPECT_TRUE(bcrypt_confirm_password("correct horse", hash).value());
  EXPECT_FALSE(bcrypt_confirm_password("Correct horse", hash).value());
  // 13 bytes of the right password, a NUL and an "x". bcrypt alone would stop at the NUL and
  // accept this.
  EXPECT_FALSE(bcrypt_confirm_password(std::string("correct horse\0x", 15), hash).value());
  EXPECT_NE(bcrypt_hash_password("correct horse").value(), hash);  // another salt
  EXPECT_FALSE(bcrypt_hash_password(std::string("a\0b", 3)));
  // Only the first 72 bytes reach crypt_r, so a long password doesn't fail.
  EXPECT_TRUE(bcrypt_hash_password(std::string(5000, 'x')));
}

TEST(Bcrypt, AcceptsHashesOfOtherImplementations) {
  const std::pair<std::string, std::string> known[] = {
      {"U*U", "$2a$05$CCCCCCCCCCCCCCCCCCCCC.E5YPO9kmyuRGyh0XouQYb4YMJKvyOeW"},
      {"", "$2a$05$CCCCCCCCCCCCCCCCCCCCC.7uG0VCzI2bS7j6ymqJi9CdcdxiRTWNy"},
      {"U*U*", "$2y$05$CCCCCCCCCCCCCCCCCCCCC.VGOzA784oUp/Z0DY336zx7pLYAy0lwK"},
  };
  // The stored hash also serves as the setting, so its own cost of 5 applies, not 12.
  for (const auto& [password, hash] : known) {
    EXPECT_TRUE(bcrypt_confirm_password(password, hash).value()) << hash;
    EXPECT_FALSE(bcrypt_confirm_password(password + "x", hash).value()) << hash;
  }
}

TEST(Bcrypt, SaysWhyAHashCannotBeChecked) {
  using Error = PasswordConfirmError;
  const std::pair<std::string, Error::Kind> cases[] = {
      {"", Error::HashNotProvided},
      {"*", Error::HashIsSentinelValue},
      {std::string("*\0\0\0", 4), Error::HashIsSentinelValue},
      {"**", Error::BcryptVerifyError},
      {"$6$saltsalt$", Error::BcryptVerifyError},
      {"$2b$99$CCCCCCCCCCCCCCCCCCCCC.E5YPO9kmyuRGyh0XouQYb4YMJKvyOeW", Error::BcryptVerifyError},
  };
  // "$2b$99$..." has the right shape and fails only in crypt_r, while "**" is already refused for
  // its length.
  for (const auto& [hash, kind] : cases) EXPECT_EQ(bcrypt_confirm_password("*", hash).error().kind, kind) << hash;
}
