/*
 * Finds a live referral code, and with it the owner, by the lower-case form that the caller
 * supplies.
 */
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"

namespace mysql_queries {

Result<std::optional<ReferralCodeLookupResult>, DatabaseError> lookup_referral_code_by_code(
    Transactor db, std::string_view code_lowercase) {
  // Without the check of deleted_at, a deleted row could be found by its replacement text.
  return db.fetch_optional<ReferralCodeLookupResult>(R"(
      SELECT token, owner_user_token, code, code_lowercase
      FROM user_referral_codes
      WHERE code_lowercase = ? AND deleted_at IS NULL
      LIMIT 1)",
                                                     code_lowercase);
}

}  // namespace mysql_queries
