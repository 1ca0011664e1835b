#pragma once
// The errors of queries whose callers handle some failures differently. All other queries return the client's
// DatabaseError. `reason` holds one of the alternatives. display() is the text for logs, and debug() also names the
// alternative.
#include <string>
#include <variant>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

struct IdempotencyDuplicateKeyError {};
struct DuplicateKeyError {};
struct NotFound {};
struct RequiredFieldWasNull {
  std::string column;
};

// The error of queries that insert jobs. It is an IdempotencyDuplicateKeyError if the client has repeated its request.
struct DatabaseQueryError {
  std::variant<IdempotencyDuplicateKeyError, DatabaseError, Error> reason;

  DatabaseQueryError(DatabaseError error);
  DatabaseQueryError(Error error) : reason(std::move(error)) {}
  bool is_idempotency_duplicate() const { return std::holds_alternative<IdempotencyDuplicateKeyError>(reason); }
  std::string display() const;
  std::string debug() const;
};

// The error of inserts whose callers handle duplicate values differently.
struct DatabaseInsertError {
  std::variant<DuplicateKeyError, DatabaseError, Error> reason;

  DatabaseInsertError(DatabaseError error);
  DatabaseInsertError(Error error) : reason(std::move(error)) {}
  bool is_duplicate() const { return std::holds_alternative<DuplicateKeyError>(reason); }
  std::string display() const;
  std::string debug() const;
};

struct SelectExactlyOneError {
  std::variant<NotFound, DatabaseError> reason;

  SelectExactlyOneError(DatabaseError error);
  bool is_not_found() const { return std::holds_alternative<NotFound>(reason); }
  std::string display() const;
  std::string debug() const;
};

struct SelectOptionalRecordError {
  std::variant<DatabaseError, RequiredFieldWasNull> reason;

  SelectOptionalRecordError(DatabaseError error) : reason(std::move(error)) {}
  SelectOptionalRecordError(RequiredFieldWasNull error) : reason(std::move(error)) {}
  std::string display() const;
  std::string debug() const;
};

struct UpsertError {
  struct DuplicateKeyError {
    std::string message;  // from the database server
  };
  std::variant<DatabaseError, DuplicateKeyError> reason;

  UpsertError(DatabaseError error);
  std::string display() const;
  std::string debug() const;
};

template <class Kind>
struct MysqlError {
  Kind inner;

  MysqlError(DatabaseError error) : inner(std::move(error)) {}
  std::string display() const { return "MysqlError: " + inner.display(); }
  std::string debug() const { return "MysqlError { inner: " + inner.debug() + " }"; }
};

}  // namespace mysql_queries
