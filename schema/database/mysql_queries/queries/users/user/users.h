#pragma once
// The accounts themselves: making one, finding one, changing it.
#include <variant>

#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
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
// By an address as it is stored.
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login_by_email(Transactor db,
                                                                                        std::string_view email_address);
// By what people type: the address when there is an @ in it, else the user name; in any letter case.
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login(Transactor db,
                                                                               std::string_view username_or_email);

// ---- Finding accounts ----

// In any letter case; deleted accounts too.
Result<std::optional<UserToken>, DatabaseError> get_user_token_by_username(Transactor db, std::string_view username);

struct UserNames {
  std::string username;
  std::string display_name;
  bool username_is_generated;
  bool username_is_not_customized;
};
// This and all lookups below hide deleted accounts.
Result<std::optional<UserNames>, DatabaseError> get_username_by_user_token(Transactor db, const UserToken& user);

struct LookupUserForModerationResult {
  UserToken user_token;
  std::string username;
  std::string display_name;
  bool username_is_generated;
  bool is_temporary;
  bool username_is_not_customized;
  std::string email_address;
  bool email_confirmed;
  bool email_is_synthetic;
  bool is_without_password;
  std::string ip_address_creation;
  std::string ip_address_last_login;
  std::optional<MediaFileToken> maybe_avatar_media_file_token;
  std::string email_gravatar_hash;
  bool is_banned;
  DateTime created_at;
  DateTime updated_at;
  static constexpr reflect::Spelling spellings[] = {{"user_token", "token"}};
};
// Addresses and names are found in any letter case and with white space around them.
Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_email(
    Transactor db, std::string_view email_address);
Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_username(
    Transactor db, std::string_view username);
Result<std::optional<LookupUserForModerationResult>, DatabaseError> lookup_user_for_moderation_by_token(
    Transactor db, std::string_view user_token);

// ---- Lists for staff ----

struct ListUsersBySignupDateRow {
  uint64_t id;
  UserToken token;
  std::string username;
  std::string display_name;
  bool username_is_not_customized;
  std::string email_address;
  bool email_confirmed;
  bool is_without_password;
  std::string ip_address_creation;
  std::optional<UserSignupSource> maybe_source;
  std::optional<UserSignupMethod> maybe_signup_method;
  DateTime created_at;
  std::optional<std::string> maybe_referral_url;
  bool is_temporary;
};
Result<NewestFirstPage<ListUsersBySignupDateRow>, DatabaseError> list_users_by_signup_date_for_moderation(
    Transactor db, std::optional<uint64_t> maybe_cursor, uint32_t page_size);

struct ListSubscribingUsersBySignupDateRow {
  reflect::Flattened<ListUsersBySignupDateRow> user;
  std::string subscription_namespace;
  std::string subscription_product_slug;
  std::optional<std::string> maybe_stripe_subscription_id;
  std::optional<std::string> maybe_stripe_customer_id;
  std::optional<std::string> maybe_stripe_product_id;
  std::optional<std::string> maybe_stripe_price_id;
  std::optional<std::string> maybe_stripe_subscription_status;
  std::optional<std::string> maybe_stripe_recurring_interval;
  std::optional<bool> maybe_stripe_invoice_is_paid;
  std::optional<DateTime> maybe_cancel_at;
  std::optional<DateTime> maybe_canceled_at;
};
// A row for each subscription, ended ones too. A page holds all rows of its last account, so it may be a little longer.
Result<NewestFirstPage<ListSubscribingUsersBySignupDateRow>, DatabaseError>
list_subscribing_users_by_signup_date_for_moderation(Transactor db, std::optional<uint64_t> maybe_cursor,
                                                     uint32_t page_size);

struct UserForList {
  int64_t user_id;
  std::string user_token;
  std::string username;
  std::string display_name;
  std::string gravatar_hash;
  bool is_banned;
  std::string user_role_slug;
  std::string ip_address_creation;
  std::string ip_address_last_login;
  std::string ip_address_last_update;
  DateTime created_at;
  DateTime updated_at;
};
// Every account there ever was.
Result<std::vector<UserForList>, DatabaseError> list_users(Transactor db);

// ---- Changes; a token without an account changes nothing and is no error ----

struct EmailAlreadyInUse {};
struct UpdateEmailError {
  std::variant<EmailAlreadyInUse, DatabaseError> reason;

  UpdateEmailError(DatabaseError error);
  bool is_already_in_use() const { return std::holds_alternative<EmailAlreadyInUse>(reason); }
  std::string display() const;
};
Result<void, UpdateEmailError> update_email(Transactor db, const UserToken& user, std::string_view email_address,
                                            std::string_view ip_address);
// Gives an account that was made with a placeholder address its real one. Accounts with an address of their own keep
// it, even one that is being saved at the same moment. An unknown account is an error.
Result<void> maybe_update_email_from_synthetic_value(const mysql::Pool& pool, const UserToken& user,
                                                     std::string_view email_address);

// A name that is taken shows as the duplicate key "username".
Result<void, DatabaseError> update_username(Transactor db, const UserToken& user, std::string_view username,
                                            std::string_view display_name, std::string_view ip_address);
Result<void, DatabaseError> update_password(Transactor db, const UserToken& user, std::string_view password_hash,
                                            std::string_view ip_address);
// For the owner of the account's address, as Google knows. Without any earlier proof somebody else may have made the
// account: then every earlier way into it ends. A confirmed account stays as it is. Tells the sessions that ended.
Result<std::vector<UserSessionToken>, DatabaseError> claim_unconfirmed_account(mysql::Transaction& transaction,
                                                                               const UserToken& user);
// The same proof, for somebody who is in that account already: nothing ends.
Result<void, DatabaseError> confirm_account_by_google(Transactor db, const UserToken& user);
Result<void, DatabaseError> set_can_access_studio(Transactor db, const UserToken& user, bool can_access_studio);
Result<void, DatabaseError> update_user_record_with_new_stripe_customer_id(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id);
Result<void, DatabaseError> set_stripe_customer_id_of_user_without_one(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id);
// Unless the user has become another customer since.
Result<void, DatabaseError> forget_stripe_customer_id_of_user(Transactor db, const UserToken& user,
                                                              std::string_view stripe_customer_id);
Result<void, DatabaseError> set_user_ban_status(Transactor db, const UserToken& user, bool is_banned,
                                                std::string_view mod_notes, const UserToken& moderator);
Result<void, DatabaseError> set_user_role(Transactor db, const UserToken& user, std::string_view role_slug);

// As stored. They stay as they are until the transaction ends or changes them.
Result<std::optional<std::string>, DatabaseError> lock_user_feature_flags(mysql::Transaction& transaction,
                                                                          const UserToken& user);
struct UserFeatureFlagsChange {
  UserToken user_token;
  std::optional<std::string> maybe_feature_flags;
  std::optional<UserToken> maybe_actor_user_token;
  std::string actor_ip_address;
};
// Also writes an audit log. On the pool the flags stay changed when that fails.
Result<void> set_user_feature_flags(mysql::Transaction& transaction, const UserFeatureFlagsChange& change);
Result<void> set_user_feature_flags(const mysql::Pool& pool, const UserFeatureFlagsChange& change);

}  // namespace mysql_queries
