/*
 * Builds entries for the staff audit log and ties them to the changes they describe. A handler
 * creates an entry with staff_action, then either writes it alone with record_staff_action or
 * passes it to make_audited_change along with the change. The latter runs both in one transaction.
 */
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"

#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::StaffAuditLog;

StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action) {
  return {.audit_action = action,
          .staff_user_token = moderator.user_token,
          .staff_ip_address = get_request_ip(call.request)};
}

// Sets the type and the token together, so that an entry never names one without the other. The
// entry is taken by value, and the filled copy is returned.
static StaffAuditLog about(StaffAuditEntityType type, const std::string& token, StaffAuditLog action) {
  action.maybe_entity_type = type;
  action.maybe_entity_token = token;
  return action;
}

StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                           const UserToken& user) {
  return about(StaffAuditEntityType::User, user.text, staff_action(call, moderator, action));
}

StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                           const WalletToken& wallet) {
  return about(StaffAuditEntityType::Wallet, wallet.text, staff_action(call, moderator, action));
}

// Accepts the server's database as well as an open transaction. Within a transaction, the entry
// stands or falls with the change.
Result<void, CommonWebError> record_staff_action(Transactor db, const StaffAuditLog& action) {
  TRY(log_failure(LogLevel::Warn, "Failed to insert staff audit log", insert_staff_audit_log(db, action)));
  return {};
}

Result<void, CommonWebError> make_change(const Call& call, const StaffChange& change, TransactionFailures failures) {
  return logged_transaction(call.server.mysql, change, failures);
}

Result<void, CommonWebError> make_audited_change(const Call& call, const StaffAuditLog& action,
                                                 const StaffChange& change, TransactionFailures failures) {
  // The change runs first, and an error in it skips the entry. An error in either is returned to
  // the transaction, so a change is not kept without its entry.
  auto change_and_note = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    TRY(change(transaction));
    return record_staff_action(transaction, action);
  };
  return make_change(call, change_and_note, failures);
}
