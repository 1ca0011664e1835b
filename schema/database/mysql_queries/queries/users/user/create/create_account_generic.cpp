/*
 * Inserts a new row into users and returns its token and numeric ID. The signup method alone
 * decides whether the account is marked as having no password and as provisional. When the insert
 * fails, the database error is logged and reduced to a CreateAccountError, which tells a taken
 * username or email address from other failures.
 */
#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

static std::optional<std::string> sanitize_optional_url(const std::optional<std::string>& url) {
  auto trimmed = trim_or_empty(url);
  // Longer URLs are cut at 255 rather than refused, and if trim_or_empty finds nothing, NULL is
  // stored.
  return trimmed ? std::optional(truncate_str(*trimmed, 255)) : std::nullopt;
}

// The unique key that the insert violated tells what is taken, so this file needs no lookup before
// the insert. Other errors become DatabaseError.
static CreateAccountError what_is_taken(const DatabaseError& error) {
  auto key = error.duplicate_key();
  if (key == "username") return CreateAccountError::UsernameIsTaken;
  if (key == "email_address") return CreateAccountError::EmailIsTaken;
  return CreateAccountError::DatabaseError;
}

Result<NewAccount, CreateAccountError> create_account_generic(Transactor db, const GenericCreateAccountArgs& account) {
  // This also fills username_is_generated and username_is_not_customized, so accounts from any
  // method but EmailPassword start with both set.
  bool is_without_password = account.signup_method != UserSignupMethod::EmailPassword;
  // This account is for a buyer who has none yet, so its e-mail address is a placeholder.
  bool is_provisional = account.signup_method == UserSignupMethod::StripeCheckout;
  auto token = UserToken::generate();
  // The arguments must follow the order of the question marks. Some repeat: is_provisional and
  // is_without_password fill three columns each, and the IP address fills three as well.
  auto inserted = db.execute(
      R"(
      INSERT INTO users
      SET
        token = ?,
        is_temporary = ?,
        username = ?,
        display_name = ?,
        username_is_generated = ?,
        username_is_not_customized = ?,
        email_address = ?,
        email_gravatar_hash = ?,
        email_confirmed = FALSE,
        email_confirmed_by_google = ?,
        email_is_synthetic = ?,
        was_eagerly_provisioned = ?,
        profile_markdown = '',
        profile_rendered_html = '',
        user_role_slug = 'user',
        password_hash = ?,
        is_without_password = ?,
        maybe_feature_flags = ?,
        ip_address_creation = ?,
        ip_address_last_login = ?,
        ip_address_last_update = ?,
        maybe_source = ?,
        maybe_signup_method = ?,
        maybe_referral_url = ?,
        maybe_landing_url = ?,
        maybe_referral_partner = ?,
        maybe_referral_user_token = ?)",
      token, is_provisional, account.username, account.display_name, is_without_password, is_without_password,
      account.email_address, email_to_gravatar_hash(account.email_address), account.email_confirmed_by_google,
      is_provisional, is_provisional, account.password_hash, is_without_password, account.maybe_feature_flags,
      account.ip_address, account.ip_address, account.ip_address, account.maybe_signup_source, account.signup_method,
      sanitize_optional_url(account.maybe_referral_url), sanitize_optional_url(account.maybe_landing_url),
      account.maybe_referral_partner, account.maybe_referral_user_token);
  if (!inserted) {
    log_warn("New user creation DB error: {}", debug(inserted.error()));
    return fail(what_is_taken(inserted.error()));
  }
  return NewAccount{token, inserted->last_insert_id};
}

}  // namespace mysql_queries
