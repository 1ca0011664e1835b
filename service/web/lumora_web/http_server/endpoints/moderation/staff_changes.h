#pragma once
// Changes that staff make, and their entries in the staff audit log.
#include <functional>

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"

// Returns the audit log's entry for an action of this moderator. The action concerns a user, a wallet or nothing in
// particular.
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator,
                                          StaffAuditAction action);
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                                          const UserToken& user);
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                                          const WalletToken& wallet);

Result<void, CommonWebError> record_staff_action(Transactor db, const mysql_queries::StaffAuditLog& action);

// Makes a change inside a transaction. It must log its own failures, and it runs again after a deadlock.
using StaffChange = std::function<Result<void, CommonWebError>(mysql::Transaction&)>;

// Makes a change that the audit log doesn't record.
Result<void, CommonWebError> make_change(const Call& call, const StaffChange& change, TransactionFailures failures);
// Makes a change and records it in the audit log in the same transaction, so both succeed or neither.
Result<void, CommonWebError> make_audited_change(const Call& call, const mysql_queries::StaffAuditLog& action,
                                                 const StaffChange& change, TransactionFailures failures = {});
