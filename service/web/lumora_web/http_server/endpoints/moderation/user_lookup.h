#pragma once
// Staff name an account by whatever they have at hand.
#include "schema/database/mysql_queries/queries/users/user/users.h"

// By its beginning: "user_", or "U:" for the oldest accounts.
bool is_user_token(std::string_view text);

struct UserLookup {
  enum Kind : uint8_t { Username, Email, Token };
  friend constexpr auto words_of(Kind) { return words("Username", "Email", "Token"); }
  Kind kind;
  std::string text;

  // Trims the text; names and addresses are lower-cased too.
  UserLookup(Kind kind, std::string_view typed);
  std::string debug() const;
};

Result<std::optional<mysql_queries::LookupUserForModerationResult>, DatabaseError> look_up_user(
    Transactor db, const UserLookup& lookup);
