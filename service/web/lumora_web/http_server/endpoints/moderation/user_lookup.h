#pragma once
// Finds an account by whatever staff know of it: the username, the email address or the token.
#include "schema/database/mysql_queries/queries/users/user/users.h"

// Returns whether the text begins like a user token, with "user_", or "U:" for the oldest accounts.
bool is_user_token(std::string_view text);

struct UserLookup {
  enum Kind : uint8_t { Username, Email, Token };
  friend constexpr auto words_of(Kind) { return words("Username", "Email", "Token"); }
  Kind kind;
  std::string text;

  // Trims the text. Usernames and email addresses also become lower case.
  UserLookup(Kind kind, std::string_view typed);
  std::string debug() const;
};

Result<std::optional<mysql_queries::LookupUserForModerationResult>, DatabaseError> look_up_user(
    Transactor db, const UserLookup& lookup);
