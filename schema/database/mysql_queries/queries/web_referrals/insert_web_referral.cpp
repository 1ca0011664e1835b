/*
 * Writes the record as one row of web_referrals; TRY passes a failure on.
 */
#include "schema/database/mysql_queries/queries/web_referrals/web_referrals.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_web_referral(Transactor db, const WebReferral& referral) {
  TRY(db.insert("web_referrals", referral));
  return {};
}

}  // namespace mysql_queries
