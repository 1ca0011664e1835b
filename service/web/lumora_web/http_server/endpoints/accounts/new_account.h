#pragma once
// What the ways to sign up have in common.
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/web_utils/referral_info.h"

// In the requests of all of them: how the visitor came here.
struct ReferralFields {
  std::optional<std::string> maybe_referral_url, maybe_landing_url, maybe_referral_username, maybe_referral_code;
};

struct SignupReferral {
  std::optional<std::string> maybe_referral_url, maybe_landing_url;
  ResolvedReferralInfo referrer;
};
SignupReferral find_referral(const Call& call, const ReferralFields& fields);
// After the account is there. A failure is logged and keeps nobody out.
void record_referral(const Call& call, const UserToken& new_user, const SignupReferral& referral);

// With all that the request and the referral tell; names, address and password are for the caller to add.
mysql_queries::GenericCreateAccountArgs new_account(const Call& call, UserSignupMethod signup_method,
                                                    const SignupReferral& referral);

// Draws user names until one is free; after that many attempts the error is UsernameIsTaken. The account gets its
// names.
Result<mysql_queries::NewAccount, mysql_queries::CreateAccountError> create_account_with_random_username(
    Transactor db, mysql_queries::GenericCreateAccountArgs& account, int attempts);
