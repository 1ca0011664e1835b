#pragma once
// Errors of the queries whose callers tell some failures apart; all other queries return the client's DatabaseError.
// `reason` holds one of the alternatives: display() is what logs show, and what debug() prints names the alternative.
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

// Of the queries that insert jobs: a repeated client request shows as IdempotencyDuplicateKeyError.
struct DatabaseQueryError {
  std::variant<IdempotencyDuplicateKeyError, DatabaseError, Error> reason;

  DatabaseQueryError(DatabaseError error);
  DatabaseQueryError(Error error) : reason(std::move(error)) {}
  bool is_idempotency_duplicate() const { return std::holds_alternative<IdempotencyDuplicateKeyError>(reason); }
  std::string display() const;
  std::string debug() const;
};

// Of inserts whose callers must tell a value that is taken.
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
    std::string message;  // the server's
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
