/*
 * Fails login challenges that have run out, either one by id or a batch. Redeemed and failed ones
 * stay as they are. The failure time is copied from expires_at, so it does not depend on when
 * these functions run.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

// Returns an error if no challenge has this id.
Result<bool, DatabaseError> is_challenge_expired(Transactor db, uint64_t challenge_id) {
  return db.fetch_one<bool>("SELECT expires_at <= NOW() AS expired FROM user_login_challenges WHERE id = ?",
                            challenge_id);
}

Result<void, DatabaseError> expire_challenge(Transactor db, uint64_t challenge_id) {
  TRY(db.execute(R"(
      UPDATE user_login_challenges
      SET status = 'failed', maybe_failure_type = 'expired', maybe_failed_at = expires_at
      WHERE id = ? AND status IN ('pending', 'approved') AND expires_at <= NOW())",
                 challenge_id));
  return {};
}

Result<void, DatabaseError> expire_login_challenges(Transactor db) {
  // The limit bounds the work of one call, so a larger backlog needs several calls.
  TRY(db.execute(R"(
      UPDATE user_login_challenges
      SET status = 'failed', maybe_failure_type = 'expired', maybe_failed_at = expires_at
      WHERE status IN ('pending', 'approved') AND expires_at <= NOW()
      ORDER BY expires_at ASC
      LIMIT 1000)"));
  return {};
}

}  // namespace mysql_queries
