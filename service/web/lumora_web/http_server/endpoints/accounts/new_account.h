#pragma once
// Steps that all ways to sign up have in common.
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/web_utils/referral_info.h"

// Fields of each sign-up request, which describe how the visitor came to the site.
struct ReferralFields {
  std::optional<std::string> maybe_referral_url, maybe_landing_url, maybe_referral_username, maybe_referral_code;
};

struct SignupReferral {
  std::optional<std::string> maybe_referral_url, maybe_landing_url;
  ResolvedReferralInfo referrer;
};
// Drops URLs that would run a script if staff opened them in one of their lists.
SignupReferral find_referral(const Call& call, const ReferralFields& fields);
// Records who referred the new user. Call this after the account was created. A failure is only logged, so that the
// sign-up still succeeds.
void record_referral(const Call& call, const UserToken& new_user, const SignupReferral& referral);

// Returns an account with everything that the request and the referral contain. The caller adds the names, the email
// address and the password.
mysql_queries::GenericCreateAccountArgs new_account(const Call& call, UserSignupMethod signup_method,
                                                    const SignupReferral& referral);

// Creates the account under a random username, which is also stored in `account`. Fails with UsernameIsTaken if that
// many attempts found only names that are taken.
Result<mysql_queries::NewAccount, mysql_queries::CreateAccountError> create_account_with_random_username(
    Transactor db, mysql_queries::GenericCreateAccountArgs& account, int attempts);
