#pragma once
// What staff change is noted in the staff audit log, in the same transaction: both happen, or neither.
#include <functional>

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"

// The entry for what the moderator is about to do, to nothing in particular, to a user or to a wallet.
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator,
                                          StaffAuditAction action);
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                                          const UserToken& user);
mysql_queries::StaffAuditLog staff_action(const Call& call, const SessionUserRecord& moderator, StaffAuditAction action,
                                          const WalletToken& wallet);

Result<void, CommonWebError> record_staff_action(Transactor db, const mysql_queries::StaffAuditLog& action);

// Logs its own failures. It is run again after a deadlock.
using StaffChange = std::function<Result<void, CommonWebError>(mysql::Transaction&)>;

Result<void, CommonWebError> make_change(const Call& call, const StaffChange& change, TransactionFailures failures);
Result<void, CommonWebError> make_audited_change(const Call& call, const mysql_queries::StaffAuditLog& action,
                                                 const StaffChange& change, TransactionFailures failures = {});
