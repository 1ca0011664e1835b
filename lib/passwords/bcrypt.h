#pragma once
// Hashes passwords with bcrypt. Both functions take a large part of a second, off the event loop.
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
// Returns true if this is the password that was hashed.
Result<bool, PasswordConfirmError> bcrypt_confirm_password(const std::string& password, const std::string& hash);
