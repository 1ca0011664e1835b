#pragma once
// The accounts themselves: making one, finding one, changing it.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- New accounts ----

struct GenericCreateAccountArgs {
  UserSignupMethod signup_method;  // only EmailPassword gives an account a password and a name of the user's choice
  std::string username;            // both as they shall be stored: in lower case
  std::string email_address;
  std::string display_name;
  std::string password_hash = "*";  // which no password matches
  bool email_confirmed_by_google = false;
  std::string ip_address;
  std::optional<std::string> maybe_feature_flags;
  std::optional<UserSignupSource> maybe_signup_source;
  std::optional<std::string> maybe_referral_url;
  std::optional<std::string> maybe_landing_url;
  std::optional<std::string> maybe_referral_partner;
  std::optional<UserToken> maybe_referral_user_token;
};
struct NewAccount {
  UserToken token;
  uint64_t id;
};
enum class CreateAccountError : uint8_t { EmailIsTaken, UsernameIsTaken, DatabaseError };
constexpr auto words_of(CreateAccountError) { return words("EmailIsTaken", "UsernameIsTaken", "DatabaseError"); }
Result<NewAccount, CreateAccountError> create_account_generic(Transactor db, const GenericCreateAccountArgs& account);

// ---- Signing in ----

struct UserRecordForLogin {
  UserToken token;
  std::string username;
  std::string display_name;
  bool username_is_not_customized;
  std::string email_address;
  std::string password_hash;
  uint32_t password_version;
  bool is_banned;
  std::optional<std::string> maybe_feature_flags;
};
// These find deleted and banned accounts too.
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login_by_email(
    Transactor db, std::string_view email_address);
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login_by_username(
    Transactor db, std::string_view username);

}  // namespace mysql_queries
