#pragma once
// Google identities and the accounts they belong to. There is one row per subject, which is Google's id of a person.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct GoogleSignInAccount {
  GoogleSignInAccountToken token;
  std::string subject;
  std::optional<UserToken> maybe_user_token;
  std::optional<std::string> email_address;
  bool is_email_verified;
  std::optional<std::string> maybe_locale;
  std::optional<std::string> maybe_name;
  std::optional<std::string> maybe_given_name;
  std::optional<std::string> maybe_family_name;
  DateTime created_at;
  DateTime updated_at;
  std::optional<std::string> maybe_username;  // absent, like the next two, if the user doesn't exist
  std::optional<std::string> maybe_user_display_name;
  std::optional<bool> username_is_not_customized;
};
Result<std::optional<GoogleSignInAccount>, DatabaseError> get_google_sign_in_account_by_subject(
    Transactor db, std::string_view subject);

// Google's claims about the person.
struct GoogleSignInClaims {
  std::string subject;
  std::optional<std::string> email_address;
  bool is_email_verified;
  std::optional<std::string> maybe_locale;
  std::optional<std::string> maybe_name;
  std::optional<std::string> maybe_given_name;
  std::optional<std::string> maybe_family_name;
};
Result<void, DatabaseError> insert_google_sign_in_account(Transactor db, const GoogleSignInClaims& claims,
                                                          const std::optional<UserToken>& maybe_user,
                                                          std::string_view ip_address);
Result<void, DatabaseError> update_google_sign_in_account(Transactor db, const GoogleSignInClaims& claims,
                                                          std::string_view ip_address);

}  // namespace mysql_queries
