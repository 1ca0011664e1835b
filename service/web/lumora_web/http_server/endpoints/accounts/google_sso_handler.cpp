/*
 * Signs a browser in with a Google credential and creates or links an account when the identity is
 * new. google_sso checks the credential in identify, maps its subject to a user in
 * find_or_create_user and creates the session in open_session. The subject decides first; the
 * email address matters only for a subject that isn't stored yet. A user is found without a lock,
 * so the transactions that link an identity to an existing user or open a session lock that user
 * first and then check the match again.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/google_sign_in_accounts/google_sign_in_accounts.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/new_account.h"
#include "service/web/lumora_web/http_server/session/signed_in.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"

using mysql_queries::CreateAccountError, mysql_queries::GoogleSignInAccount, mysql_queries::GoogleSignInClaims,
    mysql_queries::log_failure, mysql_queries::UserRecordForLogin;
using enum LogLevel;

namespace {

struct GoogleCreateAccountRequest {
  std::string google_credential;
  reflect::Flattened<ReferralFields> referral;
};

struct GoogleCreateAccountSuccessResponse {
  bool success = true;
  std::string signed_session;
  bool username_not_yet_customized;
  std::optional<std::string> maybe_user_display_name;
};

// identify builds this after refusing claims without an email address, so later code may
// dereference email_address without a check.
struct CheckedClaims : GoogleSignInClaims {
  bool confirms_email_address;  // false if the address may have a new owner
};

// The account to which a Google identity belongs.
struct SsoUser {
  UserToken token;
  std::optional<std::string> maybe_display_name;
  bool username_not_yet_customized = false;
};

// ---- Identifying the user ----

Result<GoogleSigningKeys, CommonWebError> fetch_keys(const Call& call, bool force, std::string_view on_failure) {
  auto keys = call.server.google_sign_in.certs.fetch_key_map(force);
  if (keys) return *std::move(keys);
  log_warn("{}: {}", on_failure, keys.error().display());
  return fail(CommonWebError(keys.error()));
}

// Verifies the credential at most twice, first with the keys at hand and then after a forced
// fetch. If the keys contain only key_1 and the credential is signed with key_2, the first check
// fails, the fetch brings key_2 and the second check passes. A failed download returns its own
// error at once, so it isn't reported as a bad credential.
Result<GoogleClaims, CommonWebError> check_claims(const Call& call, const std::string& credential) {
  const auto& rules = call.server.google_sign_in.rules;
  auto keys = TRY(fetch_keys(call, false, "error downloading google certs"));
  auto claims = decode_and_verify_token_claims(keys, credential, rules);
  if (claims) return *std::move(claims);
  log_warn("error decoding google token claims (will retry certs): {}", claims.error().display());

  keys = TRY(fetch_keys(call, true, "error refreshing google certs"));
  claims = decode_and_verify_token_claims(keys, credential, rules);
  if (claims) return *std::move(claims);
  log_warn("error decoding google token claims: {}", claims.error().display());
  return fail(CommonWebError::bad_input("invalid google credential"));
}

Result<CheckedClaims, CommonWebError> identify(const Call& call, const std::string& credential) {
  auto claims = TRY(check_claims(call, credential));
  bool is_verified = claims.email_verified.value_or(false);
  log_info("Google JWT credential claims: email {}, verified: {}", debug(claims.email), is_verified);
  auto refuse = [](std::string message) {
    log_warn("{}", message);
    return fail(CommonWebError::bad_input(std::move(message)));
  };
  // The subject is the key under which the identity is stored, and the address is needed to find
  // or create an account, so neither may be missing.
  if (!claims.sub) return refuse("no subject in google claims");
  if (!claims.email) return refuse("no email address in google claims");
  // A verified address isn't enough for confirms_email_address: a verified example.com address
  // confirms with an hd claim of example.com, but not without that claim.
  return CheckedClaims{{.subject = *claims.sub,
                        .email_address = claims.email,
                        .is_email_verified = is_verified,
                        .maybe_locale = claims.locale,
                        .maybe_name = claims.name,
                        .maybe_given_name = claims.given_name,
                        .maybe_family_name = claims.family_name},
                       confirms_email_address(claims)};
}

// ---- Known identities ----

bool should_update_sso_claims(const GoogleSignInAccount& stored, const GoogleSignInClaims& claims) {
  // One difference among the six fields is enough for an update. The subject is left out because
  // the row was looked up by it.
  return std::tie(stored.email_address, stored.is_email_verified, stored.maybe_locale, stored.maybe_name,
                  stored.maybe_given_name, stored.maybe_family_name) !=
         std::tie(claims.email_address, claims.is_email_verified, claims.maybe_locale, claims.maybe_name,
                  claims.maybe_given_name, claims.maybe_family_name);
}

// Returns the error for an account that no longer belongs to the identity by the time it is locked.
std::unexpected<CommonWebError> account_is_gone() {
  log_warn("the account of the google identity has just changed hands");
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

// Checks the identity again under the user's lock, since find_or_create_user read it in an earlier
// step. The lock must come before the read: a request that changes the account while holding the
// lock is waited for, and its result is then seen here. In the reverse order, a session could be
// opened from a row that has just been deleted.
Result<UserSessionToken, CommonWebError> open_session(const Call& call, mysql::Transaction& transaction,
                                                      const GoogleSignInClaims& claims, const UserToken& user) {
  auto ip_address = get_request_ip(call.request);
  TRY(mysql_queries::lock_user(transaction, user));
  auto account = TRY(log_failure(Warn, "error getting google sign in account",
                                 mysql_queries::get_google_sign_in_account_by_subject(transaction, claims.subject)));
  // An empty maybe_user_token also differs from user, so an identity without a user is refused as
  // well.
  if (!account || account->maybe_user_token != user) return account_is_gone();
  if (should_update_sso_claims(*account, claims))
    (void)log_failure(Warn, "error updating google sign in account (failing open)",
                      mysql_queries::update_google_sign_in_account(transaction, claims, ip_address));
  return TRY(log_failure(Warn, "error creating user session",
                         mysql_queries::create_user_session(transaction, user, ip_address)));
}

// The claims aren't consulted here: a stored subject keeps leading to its user even if Google now
// reports another address.
Result<SsoUser, CommonWebError> handle_existing_sso_account(const GoogleSignInAccount& account) {
  if (account.maybe_user_token) return SsoUser{*account.maybe_user_token, account.maybe_user_display_name};
  log_warn("no user token for existing google sign in account!");
  return fail(CommonWebError::server_error_with_message("no user token for existing google sign in account"));
}

// ---- New identities ----

// Links the Google identity to a user. `find_user` finds or creates that user in the same transaction.
template <class FindUser>
Result<SsoUser, CommonWebError> add_identity(const Call& call, const GoogleSignInClaims& claims, FindUser&& find_user) {
  // Everything up to the commit is one unit. If the identity can't be inserted, the early return
  // leaves the transaction uncommitted, so a user created by find_user isn't kept without an
  // identity.
  auto transaction = TRY(log_failure(Warn, "Could not begin transaction", call.server.mysql.begin()));
  SsoUser user = TRY(find_user(transaction));
  TRY(log_failure(
      Warn, "error inserting google sign in account",
      mysql_queries::insert_google_sign_in_account(transaction, claims, user.token, get_request_ip(call.request))));
  TRY(log_failure(Warn, "Could not commit transaction", transaction.commit()));
  return user;
}

// Decides by two facts: whether the browser has a live session of this user, and whether the
// claims confirm the address. With neither, the request is refused. A session alone links the
// identity but leaves the address unconfirmed. With both, the account is confirmed and keeps its
// password and keys. A confirmed address alone goes through claim_unconfirmed_account, which takes
// password, API keys and sessions from an account whose address nobody had confirmed.
Result<SsoUser, CommonWebError> handle_new_sso_account_for_existing_user(const Call& call, const CheckedClaims& claims,
                                                                         const UserRecordForLogin& user) {
  // Filled inside the transaction but used after it, and empty unless claim_unconfirmed_account
  // has run.
  std::vector<UserSessionToken> ended_sessions;
  auto session = call.server.session_checker.forgiving_get_session_token(call.request).value_or("");
  auto confirm = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    auto locked = TRY(mysql_queries::lock_user(transaction, user.token));
    // The user was looked up before the lock. If the address has changed since then, the claims no
    // longer say anything about this account.
    if (!locked || locked->email_address != user.email_address) return account_is_gone();
    bool is_signed_in = TRY(mysql_queries::is_own_live_session(transaction, session, user.token));
    if (!is_signed_in && !claims.confirms_email_address)
      return fail(
          CommonWebError::bad_input("there is already an account with this email address; please log in with "
                                    "its password first, or request a new password"));
    if (!claims.confirms_email_address) return {};
    if (is_signed_in) return mysql_queries::confirm_account_by_google(transaction, user.token);
    ended_sessions = TRY(mysql_queries::claim_unconfirmed_account(transaction, user.token));
    return {};
  };
  auto owner = add_identity(call, claims, [&](mysql::Transaction& transaction) -> Result<SsoUser, CommonWebError> {
    TRY(log_failure(Warn, "error confirming account for google sign in", confirm(transaction)));
    return SsoUser{user.token, user.display_name, user.username_is_not_customized};
  });
  // Comes after the commit: sessions dropped sooner could be loaded again from rows that still
  // look live.
  call.server.session_checker.delete_ended_sessions(ended_sessions);
  return owner;
}

Result<SsoUser, CommonWebError> create_user(mysql::Transaction& transaction,
                                            mysql_queries::GenericCreateAccountArgs account) {
  constexpr int attempts = 5;
  auto created = create_account_with_random_username(transaction, account, attempts);
  if (created) return SsoUser{created->token, account.display_name, true};
  if (created.error() == CreateAccountError::UsernameIsTaken) {
    constexpr std::string_view message = "no username without collision after several tries (token)";
    log_error("{}", message);
    return fail(CommonWebError::server_error_with_message(message));
  }
  log_warn("error creating account from google sso: {}", to_str(created.error()));
  return fail(CommonWebError::server_error_with_message("error creating account from google sso"));
}

// The referral is looked up before the transaction and recorded after it, when the user is
// committed and has a token. If add_identity fails, no referral is recorded.
Result<SsoUser, CommonWebError> handle_new_sso_account_for_new_user(const Call& call, const CheckedClaims& claims,
                                                                    const std::string& email_address,
                                                                    const ReferralFields& referral_fields) {
  auto referral = find_referral(call, referral_fields);
  auto account = new_account(call, UserSignupMethod::GoogleSignIn, referral);
  account.email_address = email_address;
  // An unconfirmed address doesn't stop the sign-up. It only keeps this mark off, so that the
  // owner of the address can claim the account later.
  account.email_confirmed_by_google = claims.confirms_email_address;
  account.maybe_feature_flags =
      UserSessionFeatureFlags{{UserFeatureFlag::Studio, UserFeatureFlag::VideoStyleTransfer}}.maybe_serialize_string();
  auto user = TRY(
      add_identity(call, claims, [&](mysql::Transaction& transaction) { return create_user(transaction, account); }));
  record_referral(call, user.token, referral);
  return user;
}

Result<SsoUser, CommonWebError> handle_new_sso_account(const Call& call, const CheckedClaims& claims,
                                                       const ReferralFields& referral_fields) {
  auto email_address = to_lower(trim(*claims.email_address));
  auto user = TRY(log_failure(Warn, "error looking up user by email",
                              mysql_queries::lookup_user_for_login_by_email(call.server.mysql, email_address)));
  if (user) return handle_new_sso_account_for_existing_user(call, claims, *user);
  if (contains_control_characters(email_address))
    return fail(CommonWebError::bad_input("invalid email address in google claims"));
  return handle_new_sso_account_for_new_user(call, claims, email_address, referral_fields);
}

Result<SsoUser, CommonWebError> find_or_create_user(const Call& call, const CheckedClaims& claims,
                                                    const ReferralFields& referral_fields) {
  auto find_account = [&] {
    return log_failure(Warn, "error getting google sign in account",
                       mysql_queries::get_google_sign_in_account_by_subject(call.server.mysql, claims.subject));
  };
  if (auto account = TRY(find_account())) return handle_existing_sso_account(*account);
  auto user = handle_new_sso_account(call, claims, referral_fields);
  if (user) return user;
  // Another request of the same user may have stored the identity in the meantime, for example after a double click.
  auto account = find_account();
  // The result holds an optional, hence the two checks. If the second lookup fails or finds
  // nothing, the first error is returned, because it says why the sign-in failed.
  return account && *account ? handle_existing_sso_account(**account) : user;
}

Result<JsonReply<GoogleCreateAccountSuccessResponse>, CommonWebError> google_sso(Call& call,
                                                                                 GoogleCreateAccountRequest request) {
  const auto& mysql = call.server.mysql;
  auto claims = TRY(identify(call, request.google_credential));
  auto user = TRY(find_or_create_user(call, claims, request.referral));
  // The account is already committed at this point. If the session can't be created, the account
  // stays and the next attempt finds it by its subject.
  auto session = TRY(logged_transaction(
      mysql, [&](mysql::Transaction& transaction) { return open_session(call, transaction, claims, user.token); }));
  log_info("new user session created");
  return TRY(
      signed_in(call, session, user.token,
                GoogleCreateAccountSuccessResponse{.username_not_yet_customized = user.username_not_yet_customized,
                                                   .maybe_user_display_name = user.maybe_display_name}));
}

}  // namespace

http::Response google_sso_handler(Call& call) { return answer(call, google_sso); }
