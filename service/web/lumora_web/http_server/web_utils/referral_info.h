#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// Who brought a new account.
struct ResolvedReferralInfo {
  std::optional<std::string> maybe_referral_partner;  // what the visitor came with, in at most 32 bytes
  std::optional<UserToken> maybe_referral_user_token;
  std::optional<UserReferralCodeToken> maybe_referral_code_token;
};

// A code counts before a user name. Nothing here keeps anybody from signing up: what can't be found is left out.
ResolvedReferralInfo resolve_referral_info(Transactor db, const std::optional<std::string>& maybe_code,
                                           const std::optional<std::string>& maybe_username);
