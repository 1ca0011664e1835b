/*
 * Reads a login challenge by one of its two digests and locks the row. Within a transaction, the
 * caller can then check the status and change it before any other transaction does.
 */
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"

namespace mysql_queries {

// A column name cannot be bound as a parameter, so it is formatted into the SQL. Pass only
// constants, as the two callers do. The digest is bound.
static Result<std::optional<LoginChallenge>, DatabaseError> lock_by(Transactor db, std::string_view digest_column,
                                                                    std::string_view digest) {
  // Another transaction that locks the same row waits here until the first one ends.
  return db.fetch_optional<LoginChallenge>(fmt::format(R"(
      SELECT
        id,
        confirmation_code,
        status,
        maybe_deciding_user_token,
        maybe_redeemed_user_session_id,
        maybe_failure_type,
        ip_address_creation,
        expires_at
      FROM user_login_challenges
      WHERE {} = ?
      FOR UPDATE)",
                                                       digest_column),
                                           digest);
}

Result<std::optional<LoginChallenge>, DatabaseError> lock_by_device(Transactor db,
                                                                    std::string_view device_token_sha256) {
  return lock_by(db, "device_token_sha256", device_token_sha256);
}

Result<std::optional<LoginChallenge>, DatabaseError> lock_by_approval(Transactor db,
                                                                      std::string_view approval_token_sha256) {
  return lock_by(db, "approval_token_sha256", approval_token_sha256);
}

}  // namespace mysql_queries
