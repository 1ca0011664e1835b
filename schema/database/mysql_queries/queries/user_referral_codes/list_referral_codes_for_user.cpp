/*
 * Reads all live referral codes of a user at once, without paging.
 */
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"

namespace mysql_queries {

Result<std::vector<ReferralCodeRow>, DatabaseError> list_referral_codes_for_user(Transactor db,
                                                                                 const UserToken& owner) {
  // Deleted codes keep their row and owner, so the query has to filter them out. A user without
  // codes gets an empty list.
  return db.fetch_all<ReferralCodeRow>(R"(
      SELECT token, code, code_lowercase, created_at, updated_at
      FROM user_referral_codes
      WHERE owner_user_token = ? AND deleted_at IS NULL
      ORDER BY created_at ASC)",
                                       owner);
}

}  // namespace mysql_queries
