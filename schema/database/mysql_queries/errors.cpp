/*
 * Sorts database failures into the alternatives that callers handle differently, and turns them
 * into text. The constructors store the DatabaseError first, then inspect it and may replace it
 * with a narrower alternative, which drops the server's details except for the message that
 * UpsertError keeps. After that, display() and debug() only choose the text for the alternative
 * that `reason` holds.
 */
#include "schema/database/mysql_queries/errors.h"

#include "lib/log/log.h"
#include "lib/result/match.h"

namespace mysql_queries {

DatabaseQueryError::DatabaseQueryError(DatabaseError error) : reason(std::move(error)) {
  // The check reads the error through `reason`, because the parameter has already been moved from.
  // Only a duplicate in this key counts as a repeated request. A duplicate in another key, such as
  // that of the token, stays a DatabaseError.
  if (std::get<DatabaseError>(reason).duplicate_key() == "uuid_idempotency_token")
    reason = IdempotencyDuplicateKeyError{};
}

std::string DatabaseQueryError::display() const {
  return match(
      reason, [](const IdempotencyDuplicateKeyError&) -> std::string { return "Idempotency duplicate key error"; },
      [](const DatabaseError& error) { return "MySQL error: " + error.display(); },
      [](const Error& error) { return "General error: " + error.display(); });
}

std::string DatabaseQueryError::debug() const {
  // `::debug` needs its qualifier, because the plain name would find this member function, which
  // takes no arguments.
  return match(
      reason, [](const IdempotencyDuplicateKeyError&) -> std::string { return "IdempotencyDuplicateKeyError"; },
      [](const DatabaseError& error) { return "DriverError(" + ::debug(error) + ")"; },
      [](const Error& error) { return "GeneralError(" + error.debug() + ")"; });
}

DatabaseInsertError::DatabaseInsertError(DatabaseError error) : reason(std::move(error)) {
  // A duplicate in any key counts here, unlike in DatabaseQueryError.
  if (std::get<DatabaseError>(reason).duplicate_key()) reason = DuplicateKeyError{};
}

std::string DatabaseInsertError::display() const {
  return match(
      reason, [](const DuplicateKeyError&) -> std::string { return "Duplicate key error"; },
      [](const DatabaseError& error) { return "MySQL error: " + ::debug(error); },
      [](const Error& error) { return "Query error: " + error.debug(); });
}

std::string DatabaseInsertError::debug() const {
  return match(
      reason, [](const DuplicateKeyError&) -> std::string { return "DuplicateKeyError"; },
      [](const DatabaseError& error) { return "DriverError(" + ::debug(error) + ")"; },
      [](const Error& error) { return "GeneralError(" + error.debug() + ")"; });
}

SelectExactlyOneError::SelectExactlyOneError(DatabaseError error) : reason(std::move(error)) {
  // Other failures, such as a lost connection, stay a DatabaseError, so callers can tell a missing
  // row from a failed query.
  if (std::get<DatabaseError>(reason).is_not_found()) reason = NotFound{};
}

std::string SelectExactlyOneError::display() const {
  return match(
      reason, [](const NotFound&) -> std::string { return "Record not found"; },
      [](const DatabaseError& error) { return "Database error: " + error.display(); });
}

std::string SelectExactlyOneError::debug() const {
  return match(
      reason, [](const NotFound&) -> std::string { return "NotFound"; },
      [](const DatabaseError& error) { return "DatabaseError(" + ::debug(error) + ")"; });
}

std::string SelectOptionalRecordError::display() const {
  return match(
      reason, [](const DatabaseError& error) { return "Database error: " + error.display(); },
      [](const RequiredFieldWasNull& error) { return "Required field was null: " + error.column; });
}

std::string SelectOptionalRecordError::debug() const {
  return match(
      reason, [](const DatabaseError& error) { return "DatabaseError(" + ::debug(error) + ")"; },
      [](const RequiredFieldWasNull& error) { return "RequiredFieldWasNull(" + quoted_text(error.column) + ")"; });
}

UpsertError::UpsertError(DatabaseError error) : reason(std::move(error)) {
  auto& database_error = std::get<DatabaseError>(reason);
  if (!database_error.duplicate_key()) return;
  // This is the last use of the full error, since the replacement keeps only its message.
  log_error("Detected duplicate key error: {}", ::debug(database_error));
  // The message is copied before the assignment destroys the error that `database_error` refers
  // to, so the reference must not be used afterwards.
  reason = DuplicateKeyError{std::string(database_error.message)};
}

std::string UpsertError::display() const {
  return match(
      reason, [](const DatabaseError& error) { return "MySQL error: " + ::debug(error); },
      [](const DuplicateKeyError& error) { return "DuplicateKeyError: " + error.message; });
}

std::string UpsertError::debug() const {
  return match(
      reason, [](const DatabaseError& error) { return "DriverError(" + ::debug(error) + ")"; },
      [](const DuplicateKeyError& error) { return "DuplicateKeyError(" + quoted_text(error.message) + ")"; });
}

}  // namespace mysql_queries
