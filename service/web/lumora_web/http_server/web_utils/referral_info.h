#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

// The partner or user who referred a new user.
struct ResolvedReferralInfo {
  std::optional<std::string> maybe_referral_partner;  // the code or user name as the visitor sent it, at most 32 bytes
  std::optional<UserToken> maybe_referral_user_token;
  std::optional<UserReferralCodeToken> maybe_referral_code_token;
};

// Finds out who referred a new user, by the code if it exists, and otherwise by the user name. Never fails, so that the
// sign-up still succeeds: whatever can't be found is left out.
ResolvedReferralInfo resolve_referral_info(Transactor db, const std::optional<std::string>& maybe_code,
                                           const std::optional<std::string>& maybe_username);
