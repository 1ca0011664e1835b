/*
 * Stores a new referral code for its owner.
 */
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"

namespace mysql_queries {

Result<void, DatabaseInsertError> insert_referral_code(Transactor db, const NewReferralCode& code) {
  // The lower-case form is stored as given. The caller has to derive it from the code, or codes
  // that differ only in case would not collide.
  TRY(db.execute(R"(
      INSERT INTO user_referral_codes
      SET token = ?, code = ?, code_lowercase = ?, owner_user_token = ?)",
                 code.token, code.code, code.code_lowercase, code.owner_user_token));
  return {};
}

}  // namespace mysql_queries
