/*
 * Changes a user's access to the studio and the feature flags, and records changes of the flags in
 * the audit log. Both versions of set_user_feature_flags store the flags first and then the log
 * entry. They differ when the entry fails: in a transaction the call fails, while on a pool the
 * flags stay and the failure is only logged.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/audit_logs/audit_logs.h"
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

Result<void, DatabaseError> set_can_access_studio(Transactor db, const UserToken& user, bool can_access_studio) {
  return update_user(db, user, "can_access_studio = ?", can_access_studio);
}

// Call this first in the same transaction if the new flags depend on the old ones. The row stays
// locked until the transaction ends, so no concurrent change gets lost.
Result<std::optional<std::string>, DatabaseError> lock_user_feature_flags(mysql::Transaction& transaction,
                                                                          const UserToken& user) {
  return Transactor(transaction)
      .fetch_one<std::optional<std::string>>("SELECT maybe_feature_flags FROM users WHERE token = ? FOR UPDATE", user);
}

// The entry tells who changed whose flags, but not the flags themselves.
static Result<AuditLogToken> log_change(Transactor db, const UserFeatureFlagsChange& change) {
  return insert_audit_log(db, {.entity_type = AuditLogEntityType::User,
                               .entity_token = change.user_token.text,
                               .entity_action = AuditLogEntityAction::EditFeatures,
                               .maybe_actor_user_token = change.maybe_actor_user_token,
                               .is_actor_moderator = true,
                               .actor_ip_address = change.actor_ip_address});
}

// If the audit log can't be written, this fails as well, because a deadlock there also rolls back the new flags.
Result<void> set_user_feature_flags(mysql::Transaction& transaction, const UserFeatureFlagsChange& change) {
  TRY(update_user(transaction, change.user_token, "maybe_feature_flags = ?", change.maybe_feature_flags));
  TRY(log_change(transaction, change));
  return {};
}

Result<void> set_user_feature_flags(const mysql::Pool& pool, const UserFeatureFlagsChange& change) {
  TRY(update_user(pool, change.user_token, "maybe_feature_flags = ?", change.maybe_feature_flags));
  // The new flags are already stored here, so returning an error would wrongly suggest that
  // nothing changed.
  if (auto logged = log_change(pool, change); !logged)
    log_error("Changed feature flags of {} without an audit log: {}", change.user_token, logged.error().message());
  return {};
}

}  // namespace mysql_queries
