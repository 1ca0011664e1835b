#pragma once
// A connection to the server, with its prepared statements. Only this library's own sources include this.
#include <mysql.h>
#include <openssl/err.h>

#include <list>

#include "lib/mysql/database_url.h"
#include "lib/mysql/mysql.h"
#include "lib/runtime/fair_semaphore.h"

namespace mysql {

class Session {
 public:
  // `close_idle_sessions` is called if the server accepts no more prepared statements, is read-only, or has forgotten
  // the existing ones.
  static Result<std::unique_ptr<Session>, DatabaseError> connect(const DatabaseUrl& url, runtime::Deadline deadline,
                                                                 const std::function<void()>& close_idle_sessions);
  ~Session();

  // Runs a statement. `append` adds a row to `rows` and returns it, or returns null if no more rows are wanted.
  Result<Outcome, DatabaseError> run(std::string_view sql, const Parameters& parameters, const reflect::Type* row,
                                     void* (*append)(void* rows), void* rows);

  Result<void, DatabaseError> begin();
  Result<void, DatabaseError> commit();
  Result<void, DatabaseError> rollback();
  bool in_transaction() const { return in_transaction_; }
  bool is_deadlocked() const { return deadlock_.has_value(); }

  bool is_reusable() const { return !broken_ && !in_transaction_; }
  // Returns whether the connection still works. Pings the server only if the connection has been idle for long.
  bool is_alive(runtime::Clock::duration idle_time);

  std::optional<runtime::FairSemaphore::Permit> permit;  // held while the session is in use

 private:
  struct Statement {
    std::string sql;
    MYSQL_STMT* handle;
  };

  explicit Session(std::function<void()> close_idle_sessions) : close_idle_sessions_(std::move(close_idle_sessions)) {}
  bool connect_to(const std::string& address, size_t untried_addresses, const DatabaseUrl& url,
                  runtime::Deadline deadline);
  void enable_keepalive();

  Result<MYSQL_STMT*, DatabaseError> prepared(std::string_view sql);
  Result<MYSQL_STMT*, DatabaseError> prepare_making_room(std::string_view sql);
  Result<MYSQL_STMT*, DatabaseError> prepare(std::string_view sql);
  Result<Outcome, DatabaseError> execute(MYSQL_STMT* statement, const Parameters& parameters, const reflect::Type* row,
                                         void* (*append)(void* rows), void* rows);
  void keep_statements(size_t most);
  void forget(std::list<Statement>::iterator statement);
  void close(MYSQL_STMT* statement);
  Result<void, DatabaseError> command(std::string_view sql);
  void close_connections();
  std::unexpected<DatabaseError> failed(unsigned code, const char* sql_state, const char* message);
  std::unexpected<DatabaseError> failed(MYSQL_STMT* statement);

  int wait(int status);
  // Runs a non-blocking call of the client library, which consists of a _start and a _cont function, until it is
  // complete. OpenSSL keeps its errors per thread. They must be cleared first, because the library would mistake
  // another task's error for the loss of its own connection.
  template <class Value, class On, class... More>
  Value drive(int (*start)(Value*, On*, More...), int (*go_on)(Value*, On*, int), On* on,
              std::type_identity_t<More>... more) {
    Value value{};
    ERR_clear_error();
    for (int status = start(&value, on, more...); status;) status = go_on(&value, on, wait(status));
    return value;
  }

  std::function<void()> close_idle_sessions_;
  MYSQL* client_ = nullptr;
  runtime::Deadline deadline_ = runtime::never;  // of the current call
  bool broken_ = false;
  bool in_transaction_ = false;
  std::optional<DatabaseError> deadlock_;
  std::list<Statement> statements_;  // the most recently used one comes first
  std::map<std::string_view, std::list<Statement>::iterator> by_sql_;
};

// Reads the rows of an executed and stored statement into records.
Result<void, DatabaseError> read_rows(MYSQL_STMT* statement, const reflect::Type& row, void* (*append)(void* rows),
                                      void* rows);

}  // namespace mysql
