#pragma once
// Login challenges, with which a user signs in on a device by approving it in a browser. A challenge is pending until
// the user approves or declines it, or until it expires after 20 minutes. The device then redeems an approved challenge
// for a session.
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

struct NewLoginChallenge {
  UserLoginChallengeToken token;
  std::string approval_token_sha256;  // digests are 32 raw bytes
  std::string device_token_sha256;
  std::string confirmation_code;
  std::string ip_address;
};
Result<void, DatabaseError> create_challenge(Transactor db, const NewLoginChallenge& challenge);

struct LoginChallenge {
  uint64_t id;
  std::string confirmation_code;
  UserLoginChallengeStatus status;
  std::optional<UserToken> maybe_deciding_user_token;
  std::optional<uint64_t> maybe_redeemed_user_session_id;
  std::optional<UserLoginChallengeFailureType> maybe_failure_type;
  std::string ip_address_creation;
  DateTime expires_at;
};
// Inside a transaction, the row stays locked until the transaction ends.
Result<std::optional<LoginChallenge>, DatabaseError> lock_by_device(Transactor db,
                                                                    std::string_view device_token_sha256);
Result<std::optional<LoginChallenge>, DatabaseError> lock_by_approval(Transactor db,
                                                                      std::string_view approval_token_sha256);

// Uses the database's clock, like all functions below.
Result<bool, DatabaseError> is_challenge_expired(Transactor db, uint64_t challenge_id);
Result<void, DatabaseError> expire_challenge(Transactor db, uint64_t challenge_id);
// Expires up to 1000 challenges, starting with those that ran out first.
Result<void, DatabaseError> expire_login_challenges(Transactor db);

// Returns the live session with which a user approves or declines a challenge. Returns nullopt if staff opened it in
// the user's name, or if the user is banned.
Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_approving_session(Transactor db,
                                                                                   std::string_view session_token);

// decide_challenge() and mark_redeemed() return the number of changed rows, which is 0 if the challenge was not in the
// required state.
Result<uint64_t, DatabaseError> decide_challenge(Transactor db, uint64_t challenge_id, bool approve,
                                                 const UserToken& deciding_user, std::string_view ip_address);
// The new session of a device whose challenge was approved.
struct BridgeSession {
  uint64_t rows_affected;  // 0 if the account is banned or deleted
  uint64_t id;
};
Result<BridgeSession, DatabaseError> create_bridge_session(Transactor db, const UserSessionToken& session,
                                                           const UserToken& deciding_user, std::string_view ip_address);
Result<uint64_t, DatabaseError> mark_redeemed(Transactor db, uint64_t challenge_id, uint64_t user_session_id,
                                              std::string_view ip_address);

}  // namespace mysql_queries
