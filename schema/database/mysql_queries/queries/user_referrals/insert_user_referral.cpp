/*
 * Records which user invited another, along with the referral code and URLs that led to it.
 */
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_user_referral(Transactor db, const UserReferral& referral) {
  // Values are bound by position, so keep the arguments in the order of the columns. Swapping the
  // first two would reverse who invited whom.
  TRY(db.execute(R"(
      INSERT INTO user_referrals
      SET
        invited_user_token = ?,
        referrer_user_token = ?,
        maybe_referral_code_token = ?,
        maybe_referral_url = ?,
        maybe_landing_url = ?)",
                 referral.invited_user_token, referral.referrer_user_token, referral.maybe_referral_code_token,
                 referral.maybe_referral_url, referral.maybe_landing_url));
  return {};
}

}  // namespace mysql_queries
