#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<std::vector<UserSessionToken>, DatabaseError> claim_unconfirmed_account(mysql::Transaction& transaction,
                                                                               const UserToken& user) {
  Transactor db(transaction);
  auto claimed = TRY(db.execute(R"(
      UPDATE users
      SET
        email_confirmed_by_google = TRUE,
        password_hash = '*',
        is_without_password = TRUE,
        password_version = password_version + 1,
        version = version + 1
      WHERE token = ?
        AND NOT email_confirmed
        AND NOT email_confirmed_by_google
      LIMIT 1)",
                                user));
  if (claimed.rows_affected == 0) return {};
  return end_credentials(transaction, user);
}

Result<std::vector<UserSessionToken>, DatabaseError> end_credentials(mysql::Transaction& transaction,
                                                                     const UserToken& user) {
  Transactor db(transaction);
  // Ends the approved login challenges first. A device that is signing in right now keeps its challenge locked until it
  // has its session, so this waits for that session, which is then ended below, too. An UPDATE that searched for the
  // challenges itself would also lock those of other users, and cause deadlocks with their devices.
  auto approved = TRY(db.fetch_all<uint64_t>(
      "SELECT id FROM user_login_challenges WHERE status = 'approved' AND maybe_deciding_user_token = ?", user));
  TRY(execute_in(db, R"(
      UPDATE user_login_challenges FORCE INDEX (PRIMARY)
      SET status = 'failed', maybe_failure_type = 'expired', maybe_failed_at = NOW()
      WHERE id IN ({}) AND status = 'approved')",
                 {}, approved));
  auto sessions = TRY(db.fetch_all<UserSessionToken>(
      "SELECT token FROM user_sessions WHERE user_token = ? AND deleted_at IS NULL", user));
  for (auto statement :
       {"DELETE FROM google_sign_in_accounts WHERE maybe_user_token = ?",
        "UPDATE user_sessions SET deleted_at = NOW() WHERE user_token = ? AND deleted_at IS NULL",
        "UPDATE mcp_sessions SET maybe_deleted_at = NOW() WHERE user_token = ? AND maybe_deleted_at IS NULL",
        "UPDATE api_keys SET maybe_deleted_at = NOW() WHERE owner_user_token = ? AND maybe_deleted_at IS NULL"})
    TRY(db.execute(statement, user));
  return sessions;
}

Result<void, DatabaseError> confirm_account_by_google(Transactor db, const UserToken& user) {
  TRY(db.execute(R"(
      UPDATE users
      SET email_confirmed_by_google = TRUE, version = version + 1
      WHERE token = ?
        AND NOT email_confirmed
        AND NOT email_confirmed_by_google
      LIMIT 1)",
                 user));
  return {};
}

}  // namespace mysql_queries
