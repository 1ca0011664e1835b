/*
 * Marks a referral code as deleted but keeps its row, provided that it belongs to the given owner.
 */
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> delete_referral_code(Transactor db, const UserReferralCodeToken& code,
                                                     const UserToken& owner,
                                                     std::string_view replacement_code_lowercase) {
  // The replacement must not be in use itself. Deleting again changes nothing, so the first
  // replacement stays.
  return TRY(db.execute(R"(
      UPDATE user_referral_codes
      SET deleted_at = CURRENT_TIMESTAMP, code_lowercase = ?
      WHERE token = ? AND owner_user_token = ? AND deleted_at IS NULL)",
                        replacement_code_lowercase, code, owner))
      .rows_affected;
}

}  // namespace mysql_queries
