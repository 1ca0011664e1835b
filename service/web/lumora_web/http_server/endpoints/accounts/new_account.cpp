/*
 * Carries a visitor's referral through a sign-up and creates accounts that need a generated name.
 * The result of find_referral goes into the arguments that new_account builds, and once the
 * account exists, record_referral links the two users in a row of their own. Only the creation of
 * the account can fail for the caller.
 */
#include "service/web/lumora_web/http_server/endpoints/accounts/new_account.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/random/usernames.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::CreateAccountError, mysql_queries::GenericCreateAccountArgs, mysql_queries::NewAccount;

SignupReferral find_referral(const Call& call, const ReferralFields& fields) {
  SignupReferral referral{
      .maybe_referral_url = fields.maybe_referral_url,
      .maybe_landing_url = fields.maybe_landing_url,
      .referrer = resolve_referral_info(call.server.mysql, fields.maybe_referral_code, fields.maybe_referral_username)};
  log_info("Resolved referral info for maybe_referral_code {} and maybe_referral_username {} : {}",
           debug(fields.maybe_referral_code), debug(fields.maybe_referral_username), debug(referral.referrer));
  // The field of the request wins over the header. This must come before the loop, so that a URL
  // from the header is checked too.
  if (!referral.maybe_referral_url) referral.maybe_referral_url = get_request_header_optional(call.request, "Referer");
  // A script URL is removed without an error, so the sign-up goes on as if none had been given.
  // The check sees the trimmed text, but the value that is kept is not trimmed here.
  for (auto* url : {&referral.maybe_referral_url, &referral.maybe_landing_url})
    if (*url && is_script_url(trim(**url))) url->reset();  // the user's row contains the trimmed URL
  return referral;
}

void record_referral(const Call& call, const UserToken& new_user, const SignupReferral& referral) {
  const auto& referrer = referral.referrer;
  // Without a referring user there is no row to write, even if the referral has URLs. Those still
  // reach the account through new_account.
  if (!referrer.maybe_referral_user_token) return;
  auto inserted = mysql_queries::insert_user_referral(call.server.mysql,
                                                      {.invited_user_token = new_user,
                                                       .referrer_user_token = *referrer.maybe_referral_user_token,
                                                       .maybe_referral_code_token = referrer.maybe_referral_code_token,
                                                       .maybe_referral_url = referral.maybe_referral_url,
                                                       .maybe_landing_url = referral.maybe_landing_url});
  if (!inserted) log_warn("Failed to insert user_referral record (continuing): {}", debug(inserted.error()));
}

GenericCreateAccountArgs new_account(const Call& call, UserSignupMethod signup_method, const SignupReferral& referral) {
  return {.signup_method = signup_method,
          .ip_address = get_request_ip(call.request),
          .maybe_signup_source = get_request_signup_source_enum(call.request),
          .maybe_referral_url = referral.maybe_referral_url,
          .maybe_landing_url = referral.maybe_landing_url,
          .maybe_referral_partner = referral.referrer.maybe_referral_partner,
          .maybe_referral_user_token = referral.referrer.maybe_referral_user_token};
}

// Only UsernameIsTaken leads to another round, and any other error is returned at once. `attempts`
// must be at least 1, because it is lowered before the comparison with 0: with 3, the third taken
// name ends the loop, but 0 would become -1 and miss the end.
Result<NewAccount, CreateAccountError> create_account_with_random_username(Transactor db,
                                                                           GenericCreateAccountArgs& account,
                                                                           int attempts) {
  for (;;) {
    account.display_name = generate_random_username();
    // Both names are set anew in each round, so that they always belong together: "QuietFox" is
    // stored with the username "quietfox".
    account.username = to_lower(trim(account.display_name));
    log_info("generated username: {}", account.username);
    auto created = create_account_generic(db, account);
    if (created || created.error() != CreateAccountError::UsernameIsTaken || --attempts == 0) return created;
  }
}
