#pragma once
// Referrals. Each one records which user invited a new user.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UserReferral {
  UserToken invited_user_token;
  UserToken referrer_user_token;
  std::optional<UserReferralCodeToken> maybe_referral_code_token;
  std::optional<std::string> maybe_referral_url;
  std::optional<std::string> maybe_landing_url;
};
Result<void, DatabaseError> insert_user_referral(Transactor db, const UserReferral& referral);

struct UserReferralListItem {
  uint64_t id;
  UserToken invited_user_token;
  std::string invited_username;
  std::string invited_display_name;
  std::string invited_email_address;
  UserToken referrer_user_token;
  std::string referrer_username;
  std::string referrer_display_name;
  std::optional<UserReferralCodeToken> maybe_referral_code_token;
  std::optional<std::string> maybe_referral_url;
  std::optional<std::string> maybe_landing_url;
  DateTime created_at;
};
// Lists the newest referrals first. With a cursor, lists only referrals whose id is smaller.
Result<std::vector<UserReferralListItem>, DatabaseError> list_global_user_referrals(
    Transactor db, std::optional<uint64_t> maybe_cursor, int64_t limit);
Result<std::vector<UserReferralListItem>, DatabaseError> list_user_referrals_for_user(
    Transactor db, std::string_view referrer_username, std::optional<uint64_t> maybe_cursor, int64_t limit);

}  // namespace mysql_queries
