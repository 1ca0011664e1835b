#pragma once
// Passwords as bcrypt hashes. Both functions take a good part of a second, off the event loop.
#include <string>

#include "lib/result/result.h"

struct PasswordHashError {
  std::string message;
  std::string display() const { return "bcrypt hash error: " + message; }
};

struct PasswordConfirmError {
  enum Kind : uint8_t {
    HashNotProvided,
    HashIsSentinelValue,  // "*" marks an account without a password
    BcryptVerifyError,    // not a bcrypt hash, or hashing failed
  };
  Kind kind;
  std::string message;
  std::string display() const { return message; }
};

Result<std::string, PasswordHashError> bcrypt_hash_password(const std::string& password);
// Whether the password is the one that was hashed.
Result<bool, PasswordConfirmError> bcrypt_confirm_password(const std::string& password, const std::string& hash);
