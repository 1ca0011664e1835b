#pragma once
// A MySQL client that reads rows into plain structs:
//
//   auto bans = TRY(db.fetch_all<IpBan>("SELECT ip_address, created_at FROM ip_address_bans WHERE id < ?", last_id));
//
// Each connection prepares a statement once. Values are always bound as parameters. Each column is read into the field
// with its name. The fields of a nested record count as fields of the outer one. Types without a column type, such as
// optional records and lists, are stored as JSON. Sessions use UTC, utf8mb4, strict mode and "read committed", and an
// UPDATE returns the number of rows that matched, even if they didn't change.
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/reflect/type.h"
#include "lib/result/result.h"
#include "lib/runtime/runtime.h"

struct DatabaseError {
  enum class Kind : uint8_t {
    Server,      // the server rejected the statement: see code, sql_state and message
    Connection,  // connecting failed, or the connection was lost
    PoolTimedOut,
    RowNotFound,
    ColumnDecode,  // a value does not fit its field
  };
  friend constexpr auto words_of(Kind) {
    return words("server", "connection", "pool_timed_out", "row_not_found", "column_decode");
  }
  Kind kind = Kind::Server;
  unsigned code = 0;
  std::string sql_state;
  std::string message;

  std::string display() const;
  bool is_not_found() const { return kind == Kind::RowNotFound; }
  // Returns whether this is a deadlock, or a lock wait that timed out. The whole transaction may then be run again.
  bool is_deadlock() const;
  // Returns the name of the unique key that a duplicate value would have violated, without its table, or nullopt for
  // other errors.
  std::optional<std::string> duplicate_key() const;
};

class Transactor;

namespace mysql {

// A value to bind to a statement: a number, text, token, enumeration, time or bytes. An optional without a value is
// NULL.
class Parameter {
 public:
  Parameter(std::nullopt_t) {}
  Parameter(bool value) : kind_(Kind::Signed), number_(value) {}
  template <std::integral T>
  Parameter(T value)
      : kind_(std::is_signed_v<T> ? Kind::Signed : Kind::Unsigned), number_(static_cast<uint64_t>(value)) {}
  Parameter(double value) : kind_(Kind::Real), real_(value) {}
  Parameter(std::string value) : kind_(Kind::Text), text_(std::move(value)) {}
  Parameter(std::string_view value) : kind_(Kind::Text), text_(value) {}
  Parameter(const char* value) : kind_(Kind::Text), text_(value) {}
  Parameter(DateTime value) : kind_(Kind::DateTime), time_(value) {}
  Parameter(Date value) : kind_(Kind::Date), time_(std::chrono::sys_days(value)) {}
  template <AnyToken T>
  Parameter(const T& token) : Parameter(token.text) {}
  template <Enumeration E>
  Parameter(E value) : Parameter(to_str(value)) {}
  template <class T>
  Parameter(const std::optional<T>& value) : Parameter(value ? Parameter(*value) : Parameter(std::nullopt)) {}
  // Returns the parameter for a field of a record. Types without a column type are bound as JSON.
  static Parameter of(const reflect::Type& type, const void* value);

 private:
  friend class Bindings;
  enum class Kind : uint8_t { Null, Signed, Unsigned, Real, DateTime, Date, Text };
  Kind kind_ = Kind::Null;
  union {
    uint64_t number_ = 0;
    double real_;
    ::DateTime time_;
  };
  std::string text_;
};
using Parameters = std::vector<Parameter>;

// Returns the placeholders for a list of `count` values, such as "?, ?, ?".
std::string placeholders(size_t count);

struct Outcome {
  uint64_t rows_affected = 0, last_insert_id = 0;
};

class Session;  // one connection to the server

struct Settings {
  std::string url;  // mysql://user:password@host:port/database
  size_t max_connections = 10, min_connections = 0;
  std::chrono::milliseconds acquire_timeout = std::chrono::seconds(30);
};

class Connection;
class Transaction;

// A pool of connections. Copies share the same connections.
class Pool {
 public:
  explicit Pool(Settings settings);  // connects when first needed

  Result<Connection, DatabaseError> acquire() const;
  Result<Transaction, DatabaseError> begin() const;

  // Runs `body` in a transaction. Commits if it succeeds, rolls back if it fails, and runs it again after a deadlock,
  // up to five times in total. So it must not have effects outside the transaction. Its error type must be
  // constructible from a DatabaseError.
  template <class Body>
  auto transaction(Body&& body) const -> decltype(body(std::declval<Transaction&>()));

 private:
  friend class Connection;
  friend class ::Transactor;
  struct Shared;
  std::shared_ptr<Shared> shared_;
};

// A connection from the pool. It goes back to the pool when this object is destroyed.
class Connection {
 public:
  Connection(Connection&&) noexcept;
  Connection& operator=(Connection&&) noexcept;
  ~Connection();

 private:
  friend class Pool;
  friend class Transaction;
  friend class ::Transactor;
  Connection(std::shared_ptr<Pool::Shared> pool, std::unique_ptr<Session> session);
  std::shared_ptr<Pool::Shared> pool_;
  std::unique_ptr<Session> session_;
};

// An open transaction. The destructor rolls it back unless it was committed.
class Transaction {
 public:
  Transaction(Transaction&&) noexcept = default;
  Transaction& operator=(Transaction&&) = delete;
  ~Transaction();
  Result<void, DatabaseError> commit();
  Result<void, DatabaseError> rollback();
  // Returns whether a statement ran into a deadlock. The server has then undone work of this transaction, and all
  // further statements fail with the same error. Roll back and start again.
  bool is_deadlocked() const;

 private:
  friend class Pool;
  friend class ::Transactor;
  explicit Transaction(Connection connection) : connection_(std::move(connection)) {}
  Connection connection_;
};

}  // namespace mysql

// Runs statements on a pool, a connection or an open transaction, so that a query function works with all three. Pass
// it by value.
class Transactor {
 public:
  Transactor(const mysql::Pool& pool) : pool_(&pool) {}
  Transactor(mysql::Connection& connection) : session_(connection.session_.get()) {}
  Transactor(mysql::Transaction& transaction) : Transactor(transaction.connection_) {}

  template <class T, class... P>
  Result<std::vector<T>, DatabaseError> fetch_all(std::string_view sql, P&&... parameters) {
    std::vector<T> rows;
    TRY(run(
        sql, pack(std::forward<P>(parameters)...), &reflect::type_of<T>(),
        [](void* rows) -> void* { return &static_cast<std::vector<T>*>(rows)->emplace_back(); }, &rows));
    return rows;
  }
  // Returns the first row, or nullopt if there is none.
  template <class T, class... P>
  Result<std::optional<T>, DatabaseError> fetch_optional(std::string_view sql, P&&... parameters) {
    std::optional<T> row;
    TRY(run(
        sql, pack(std::forward<P>(parameters)...), &reflect::type_of<T>(),
        [](void* place) -> void* {
          auto& row = *static_cast<std::optional<T>*>(place);
          return row ? nullptr : &row.emplace();
        },
        &row));
    return row;
  }
  // Returns the first row, or the error RowNotFound if there is none.
  template <class T, class... P>
  Result<T, DatabaseError> fetch_one(std::string_view sql, P&&... parameters) {
    auto row = TRY(fetch_optional<T>(sql, std::forward<P>(parameters)...));
    if (!row) return fail(DatabaseError{.kind = DatabaseError::Kind::RowNotFound, .message = "no rows returned"});
    return std::move(*row);
  }
  template <class... P>
  Result<mysql::Outcome, DatabaseError> execute(std::string_view sql, P&&... parameters) {
    return run(sql, pack(std::forward<P>(parameters)...), nullptr, nullptr, nullptr);
  }
  // Inserts a row with one column per field. The fields of a nested record get their own columns.
  template <class T>
  Result<mysql::Outcome, DatabaseError> insert(std::string_view table, const T& row) const {
    return insert(table, reflect::type_of<T>(), &row);
  }

 private:
  Result<mysql::Outcome, DatabaseError> insert(std::string_view table, const reflect::Type& record,
                                               const void* row) const;
  // Accepts single values, or a prepared list (for IN and other statements of varying length).
  static mysql::Parameters pack(mysql::Parameters parameters) { return parameters; }
  template <class... P>
  static mysql::Parameters pack(P&&... parameters) {
    mysql::Parameters packed;
    packed.reserve(sizeof...(parameters));
    (packed.emplace_back(std::forward<P>(parameters)), ...);
    return packed;
  }
  Result<mysql::Outcome, DatabaseError> run(std::string_view sql, const mysql::Parameters& parameters,
                                            const reflect::Type* row, void* (*append)(void* rows), void* rows) const;
  const mysql::Pool* pool_ = nullptr;
  mysql::Session* session_ = nullptr;
};

template <class Body>
auto mysql::Pool::transaction(Body&& body) const -> decltype(body(std::declval<Transaction&>())) {
  constexpr int most_attempts = 5;
  for (int attempt = 1;; ++attempt) {
    auto transaction = TRY(begin());
    auto result = body(transaction);
    bool again = transaction.is_deadlocked() && attempt < most_attempts;
    if (result && !transaction.is_deadlocked()) {
      auto committed = transaction.commit();
      if (committed) return result;
      if (!committed.error().is_deadlock() || attempt == most_attempts)
        return std::unexpected(std::move(committed).error());
      continue;
    }
    (void)transaction.rollback();  // if this fails, the connection is closed, which also rolls back
    if (again) continue;
    if (!result) return result;
    return fail(DatabaseError{.code = 1213, .sql_state = "40001", .message = "Deadlock found when trying to get lock"});
  }
}
