/*
 * Records whether the user approved or declined a pending login challenge.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> decide_challenge(Transactor db, uint64_t challenge_id, bool approve,
                                                 const UserToken& deciding_user, std::string_view ip_address) {
  auto status = approve ? UserLoginChallengeStatus::Approved : UserLoginChallengeStatus::Failed;
  std::optional<UserLoginChallengeFailureType> failure_type;
  std::optional<std::string_view> failure_ip_address;
  // On approval both values stay empty and are bound as NULL, so that the failure columns remain
  // unset.
  if (!approve) failure_type = UserLoginChallengeFailureType::UserDeclined, failure_ip_address = ip_address;

  // The WHERE clause lets only the first decision through. A second one, or one that comes at
  // expires_at or later, changes nothing. In the IF, approve selects NULL as the time of failure.
  return TRY(db.execute(R"(
      UPDATE user_login_challenges
      SET
        status = ?,
        maybe_deciding_user_token = ?,
        maybe_ip_address_decision = ?,
        maybe_decided_at = NOW(),
        maybe_failure_type = ?,
        maybe_ip_address_failure = ?,
        maybe_failed_at = IF(?, NULL, NOW())
      WHERE id = ? AND status = 'pending' AND expires_at > NOW())",
                        status, deciding_user, ip_address, failure_type, failure_ip_address, approve, challenge_id))
      .rows_affected;
}

}  // namespace mysql_queries
