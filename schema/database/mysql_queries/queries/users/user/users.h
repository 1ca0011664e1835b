#pragma once
// Queries that create, find and change accounts.
#include <variant>

#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- New accounts ----

struct GenericCreateAccountArgs {
  UserSignupMethod signup_method;  // only with EmailPassword did the user choose a password and a user name
  std::string username;            // in lower case, like the e-mail address
  std::string email_address;
  std::string display_name;
  std::string password_hash = "*";  // matches no password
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
// Finds an account by its e-mail address, which must be written as it is stored. Both lookups for login also find
// deleted and banned accounts.
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login_by_email(Transactor db,
                                                                                        std::string_view email_address);
// Finds an account by what the user typed, in any letter case and with white space around it: an e-mail address if
// there is an @ in it, otherwise a user name.
Result<std::optional<UserRecordForLogin>, DatabaseError> lookup_user_for_login(Transactor db,
                                                                               std::string_view username_or_email);

// ---- Finding accounts ----

// Accepts the name in any letter case. Also finds deleted accounts.
Result<std::optional<UserToken>, DatabaseError> get_user_token_by_username(Transactor db, std::string_view username);

struct UserNames {
  std::string username;
  std::string display_name;
  bool username_is_generated;
  bool username_is_not_customized;
};
// This function and the lookups for moderation don't find deleted accounts.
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
// The address or user name may be in any letter case and have white space around it.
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
// Returns one row per subscription, including ended ones. A page contains all rows of its last account, so it may be a
// little longer than `page_size`.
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
// Lists all accounts, including deleted ones.
Result<std::vector<UserForList>, DatabaseError> list_users(Transactor db);

// ---- Changing accounts (unless a comment says otherwise, a missing account is not an error) ----

struct EmailAlreadyInUse {};
struct UpdateEmailError {
  std::variant<EmailAlreadyInUse, DatabaseError> reason;

  UpdateEmailError(DatabaseError error);
  bool is_already_in_use() const { return std::holds_alternative<EmailAlreadyInUse>(reason); }
  std::string display() const;
};
Result<void, UpdateEmailError> update_email(Transactor db, const UserToken& user, std::string_view email_address,
                                            std::string_view ip_address);
// Replaces an account's placeholder address with the real one. Accounts with a real address keep it, even if it is
// being saved at this moment. Returns an error if the account doesn't exist.
Result<void> maybe_update_email_from_synthetic_value(const mysql::Pool& pool, const UserToken& user,
                                                     std::string_view email_address);

// If the name is taken, the error's duplicate_key() is "username".
Result<void, DatabaseError> update_username(Transactor db, const UserToken& user, std::string_view username,
                                            std::string_view display_name, std::string_view ip_address);
Result<void, DatabaseError> update_password(Transactor db, const UserToken& user, std::string_view password_hash,
                                            std::string_view ip_address);
// Call this when Google has confirmed that the user owns the account's e-mail address. If the address was never
// confirmed before, someone else may have created the account. In that case, this removes the password, and ends all
// other credentials like end_credentials(). Otherwise, it changes nothing.
Result<std::vector<UserSessionToken>, DatabaseError> claim_unconfirmed_account(mysql::Transaction& transaction,
                                                                               const UserToken& user);
// Call this instead if the user is already signed in to that account. It only marks the address as confirmed.
Result<void, DatabaseError> confirm_account_by_google(Transactor db, const UserToken& user);
// Ends everything besides the password that gives access to the account, and returns the sessions that ended. Remove
// these from the cache after the commit. Lock the user first (lock_user.h).
Result<std::vector<UserSessionToken>, DatabaseError> end_credentials(mysql::Transaction& transaction,
                                                                     const UserToken& user);
// Returns true if the account has credits, or if its user has ever paid.
Result<bool, DatabaseError> has_credits_or_payments(Transactor db, const UserToken& user);
Result<void, DatabaseError> set_can_access_studio(Transactor db, const UserToken& user, bool can_access_studio);
Result<void, DatabaseError> update_user_record_with_new_stripe_customer_id(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id);
Result<void, DatabaseError> set_stripe_customer_id_of_user_without_one(
    Transactor db, const UserToken& user, const std::optional<std::string>& maybe_stripe_customer_id);
// Removes the customer id, unless the user has another one by now.
Result<void, DatabaseError> forget_stripe_customer_id_of_user(Transactor db, const UserToken& user,
                                                              std::string_view stripe_customer_id);
Result<void, DatabaseError> set_user_ban_status(Transactor db, const UserToken& user, bool is_banned,
                                                std::string_view mod_notes, const UserToken& moderator);
Result<void, DatabaseError> set_user_role(Transactor db, const UserToken& user, std::string_view role_slug);

// Returns the stored feature flags and locks the user's row until the transaction ends. Returns an error if the account
// doesn't exist.
Result<std::optional<std::string>, DatabaseError> lock_user_feature_flags(mysql::Transaction& transaction,
                                                                          const UserToken& user);
struct UserFeatureFlagsChange {
  UserToken user_token;
  std::optional<std::string> maybe_feature_flags;
  std::optional<UserToken> maybe_actor_user_token;
  std::string actor_ip_address;
};
// Changes the feature flags and writes an audit log. If the audit log can't be written, the first function returns an
// error, while the second only logs one and keeps the new flags.
Result<void> set_user_feature_flags(mysql::Transaction& transaction, const UserFeatureFlagsChange& change);
Result<void> set_user_feature_flags(const mysql::Pool& pool, const UserFeatureFlagsChange& change);

}  // namespace mysql_queries
