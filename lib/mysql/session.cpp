#include "lib/mysql/session.h"

#include <errmsg.h>
#include <mysqld_error.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "lib/mysql/handshake.h"
#include "lib/mysql/parameters.h"

namespace mysql {

using namespace std::chrono_literals;

// A connection keeps at most this many prepared statements. The server limits their total over all connections:
// max_prepared_stmt_count, by default 16,382.
static constexpr size_t most_statements = 64;
// Longer statements are not kept. They contain long lists, and the server uses about 500 bytes per value.
static constexpr size_t longest_kept_statement = 4096;
static constexpr auto longest_pause_for_room = 320ms;
static constexpr auto trusted_idle_time = 30s;

// With the server's default isolation level, a locking read of one row by a unique key also locks the gap before it, so
// that transactions that insert other rows there run into deadlocks.
static constexpr const char* isolation_setup = "SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED";
// The other settings of a session, in one statement. The server may ignore the character set that the client requests.
// Without a collation, MySQL would choose one in which trailing blanks count. They don't count in MariaDB's default.
static constexpr const char* session_setup =
    "SET NAMES utf8mb4 /*!80000 COLLATE utf8mb4_general_ci */, autocommit = 1, time_zone = '+00:00', "
    "sql_mode = 'STRICT_TRANS_TABLES,ERROR_FOR_DIVISION_BY_ZERO,NO_ZERO_DATE,NO_ZERO_IN_DATE,NO_ENGINE_SUBSTITUTION'";

Result<std::unique_ptr<Session>, DatabaseError> Session::connect(const DatabaseUrl& url, runtime::Deadline deadline,
                                                                 const std::function<void()>& close_idle_sessions) {
  static const int library = mysql_library_init(0, nullptr, nullptr);
  DatabaseError error{.kind = DatabaseError::Kind::Connection, .message = "unknown host " + url.server.host};
  if (library != 0) error.message = "the MySQL client library could not be initialized";
  // The client library gets IP addresses because it would connect to a socket file for the name "localhost", and block
  // the thread to look up any other name.
  auto addresses = addresses_of(url.server.host);
  size_t untried_addresses = addresses.size();
  for (const std::string& address : addresses) {
    std::unique_ptr<Session> session(new Session(close_idle_sessions));
    if (session->connect_to(address, untried_addresses--, url, deadline)) return session;
    // An error from a server is more useful than the information that there is no server at the host's next address.
    if (error.code && mysql_errno(session->client_) == CR_CONNECTION_ERROR) continue;
    error.code = mysql_errno(session->client_);
    error.sql_state = mysql_sqlstate(session->client_);
    error.message = mysql_error(session->client_);
  }
  return fail(std::move(error));
}

bool Session::connect_to(const std::string& address, size_t untried_addresses, const DatabaseUrl& url,
                         runtime::Deadline deadline) {
  client_ = mysql_init(nullptr);
  if (!client_) throw std::bad_alloc();
  // The client library runs non-blocking calls on its own stack, whose default size is small for a TLS handshake.
  size_t stack_size = 256 * 1024;
  mysql_options(client_, MYSQL_OPT_NONBLOCK, &stack_size);
  mysql_options(client_, MYSQL_SET_CHARSET_NAME, "utf8mb4");
  mysql_options(client_, MYSQL_INIT_COMMAND, isolation_setup);
  mysql_options(client_, MYSQL_INIT_COMMAND, session_setup);

  MYSQL* connected = nullptr;
  const ServiceUrl& server = url.server;
  const char* database = server.path.empty() ? nullptr : server.path.c_str();
  int status = mysql_real_connect_start(&connected, client_, address.c_str(), server.user.c_str(),
                                        server.password.c_str(), database, server.port, nullptr, CLIENT_FOUND_ROWS);
  if (!status) return false;  // the address is unreachable
  bool is_accepted = wait_for_connection(mysql_get_socket(client_), untried_addresses, deadline);
  deadline_ = is_accepted ? deadline : runtime::Clock::now();
  Handshake handshake(client_, url, deadline_);
  while (status) status = handshake.go_on(&connected, wait(status));
  deadline_ = runtime::never;
  if (connected) enable_keepalive();
  return connected;
}

// Makes the system detect a server that has vanished, because statements have no time limit and would wait forever.
void Session::enable_keepalive() {
  auto set = [this](int level, int option, int value) {
    setsockopt(mysql_get_socket(client_), level, option, &value, sizeof value);
  };
  set(SOL_SOCKET, SO_KEEPALIVE, 1);
  set(IPPROTO_TCP, TCP_KEEPIDLE, 20);
  set(IPPROTO_TCP, TCP_KEEPINTVL, 10);
  set(IPPROTO_TCP, TCP_KEEPCNT, 3);
  set(IPPROTO_TCP, TCP_USER_TIMEOUT, 50'000);
}

Session::~Session() {
  // Closing the connection also closes its statements on the server, so that only their memory needs to be freed.
  if (client_) mysql_close(client_);
  for (Statement& statement : statements_) mysql_stmt_close(statement.handle);
}

int Session::wait(int status) {
  auto event = static_cast<runtime::Event>((status & MYSQL_WAIT_READ ? 1 : 0) | (status & MYSQL_WAIT_WRITE ? 2 : 0));
  bool in_time = runtime::wait_for(mysql_get_socket(client_), event, deadline_);
  ERR_clear_error();  // see drive()
  return in_time ? status & (MYSQL_WAIT_READ | MYSQL_WAIT_WRITE) : MYSQL_WAIT_TIMEOUT;
}

bool Session::is_alive(runtime::Clock::duration idle_time) {
  // An idle connection has nothing to read, unless the server has closed it or announces that it will.
  char byte;
  if (recv(mysql_get_socket(client_), &byte, 1, MSG_PEEK | MSG_DONTWAIT) >= 0 || errno != EAGAIN) return false;
  if (idle_time < trusted_idle_time) return true;
  deadline_ = runtime::after(2s);
  bool has_answered = drive(mysql_ping_start, mysql_ping_cont, client_) == 0;
  deadline_ = runtime::never;
  return has_answered;
}

Result<MYSQL_STMT*, DatabaseError> Session::prepared(std::string_view sql) {
  if (auto known = by_sql_.find(sql); known != by_sql_.end()) {
    statements_.splice(statements_.begin(), statements_, known->second);
    return known->second->handle;
  }
  keep_statements(most_statements - 1);
  MYSQL_STMT* statement = TRY(prepare_making_room(sql));
  // A server that has forgotten the statements gives their numbers to new ones. We would then run this statement in
  // place of the other one.
  bool is_number_in_use = std::ranges::any_of(
      statements_, [&](const Statement& other) { return other.handle->stmt_id == statement->stmt_id; });
  statements_.push_front({std::string(sql), statement});
  by_sql_.emplace(statements_.front().sql, statements_.begin());
  if (is_number_in_use)
    return failed(ER_UNKNOWN_STMT_HANDLER, "HY000", "the server has forgotten this connection's prepared statements");
  return statement;
}

// Prepares a statement. If the server accepts no more, closes this session's other statements and the idle sessions,
// and tries again after a pause, because the server frees the statements of closed connections with a delay.
Result<MYSQL_STMT*, DatabaseError> Session::prepare_making_room(std::string_view sql) {
  for (auto pause = 10ms;; pause *= 2) {
    auto statement = prepare(sql);
    bool lacks_room = !statement && statement.error().code == ER_MAX_PREPARED_STMT_COUNT_REACHED;
    if (!lacks_room || pause > longest_pause_for_room) return statement;
    keep_statements(0);
    close_idle_sessions_();
    runtime::sleep_for(pause);
  }
}

Result<MYSQL_STMT*, DatabaseError> Session::prepare(std::string_view sql) {
  MYSQL_STMT* statement = mysql_stmt_init(client_);
  if (!statement) throw std::bad_alloc();
  if (drive(mysql_stmt_prepare_start, mysql_stmt_prepare_cont, statement, sql.data(), sql.size()) != 0) {
    auto error = failed(statement);
    close(statement);
    return error;
  }
  return statement;
}

// Closes the least recently used statements, but number 1 last. A server that has forgotten the statements gives this
// number to the next one, so that prepared() notices it. Otherwise, that statement would run outside its transaction,
// which the server has forgotten, too.
void Session::keep_statements(size_t most) {
  while (statements_.size() > most) {
    auto oldest = std::prev(statements_.end());
    if (most > 0 && oldest->handle->stmt_id == 1) --oldest;
    forget(oldest);
  }
}

void Session::forget(std::list<Statement>::iterator statement) {
  by_sql_.erase(statement->sql);
  close(statement->handle);
  statements_.erase(statement);
}

void Session::close(MYSQL_STMT* statement) { drive(mysql_stmt_close_start, mysql_stmt_close_cont, statement); }

Result<Outcome, DatabaseError> Session::run(std::string_view sql, const Parameters& parameters,
                                            const reflect::Type* row, void* (*append)(void* rows), void* rows) {
  if (deadlock_) return fail(*deadlock_);
  MYSQL_STMT* statement = TRY(prepared(sql));
  auto outcome = execute(statement, parameters, row, append, rows);
  if (sql.size() > longest_kept_statement) forget(statements_.begin());
  return outcome;
}

Result<Outcome, DatabaseError> Session::execute(MYSQL_STMT* statement, const Parameters& parameters,
                                                const reflect::Type* row, void* (*append)(void* rows), void* rows) {
  if (mysql_stmt_param_count(statement) != parameters.size())
    return fail(DatabaseError{.message = fmt::format("the statement takes {} values but got {}",
                                                     mysql_stmt_param_count(statement), parameters.size())});
  Bindings bindings(parameters);
  if (mysql_stmt_bind_param(statement, bindings.data())) return failed(statement);
  if (drive(mysql_stmt_execute_start, mysql_stmt_execute_cont, statement) != 0) return failed(statement);

  Outcome outcome{mysql_stmt_affected_rows(statement), mysql_stmt_insert_id(statement)};
  if (mysql_stmt_field_count(statement) == 0) return outcome;
  if (drive(mysql_stmt_store_result_start, mysql_stmt_store_result_cont, statement) != 0) return failed(statement);
  Result<void, DatabaseError> read;
  if (row) read = read_rows(statement, *row, append, rows);
  drive(mysql_stmt_free_result_start, mysql_stmt_free_result_cont, statement);
  if (!read) return fail(std::move(read).error());
  return outcome;
}

Result<void, DatabaseError> Session::command(std::string_view sql) {
  if (drive(mysql_real_query_start, mysql_real_query_cont, client_, sql.data(), sql.size()) == 0) return {};
  return failed(mysql_errno(client_), mysql_sqlstate(client_), mysql_error(client_));
}

Result<void, DatabaseError> Session::begin() {
  TRY(command("START TRANSACTION"));
  in_transaction_ = true;
  return {};
}

Result<void, DatabaseError> Session::commit() {
  if (deadlock_) return fail(*deadlock_);
  TRY(command("COMMIT"));
  in_transaction_ = false;
  return {};
}

Result<void, DatabaseError> Session::rollback() {
  TRY(command("ROLLBACK"));
  in_transaction_ = false;
  deadlock_.reset();
  return {};
}

std::unexpected<DatabaseError> Session::failed(MYSQL_STMT* statement) {
  return failed(mysql_stmt_errno(statement), mysql_stmt_sqlstate(statement), mysql_stmt_error(statement));
}

static bool means_lost_connection(unsigned code) {
  return (code >= CR_MIN_ERROR && code <= CR_MAX_ERROR) || code == ER_SERVER_SHUTDOWN || code == ER_CONNECTION_KILLED;
}

// Returns whether the error means that the pool needs new connections. One reason is that the server is read-only, even
// if only its storage engine is, or its sessions are by default. The nodes of a Galera cluster return
// ER_UNKNOWN_COM_ERROR while they have lost the others. The other reason is that the server has forgotten the
// connection's prepared statements. Amazon Aurora does that when it restarts, because it keeps the connections open.
static bool requires_new_connections(unsigned code) {
  static constexpr unsigned codes[] = {ER_OPTION_PREVENTS_STATEMENT, ER_READ_ONLY_MODE,
                                       ER_INNODB_READ_ONLY,          ER_OPEN_AS_READONLY,
                                       ER_UNKNOWN_COM_ERROR,         ER_CANT_EXECUTE_IN_READ_ONLY_TRANSACTION,
                                       ER_UNKNOWN_STMT_HANDLER};
  return std::ranges::find(codes, code) != std::end(codes);
}

// Closes this connection and the idle ones. Otherwise, they could stay useless forever. For example, the old server may
// still be running after a failover, but read-only. An open transaction on this connection is lost, so its next
// statement fails.
void Session::close_connections() {
  shutdown(mysql_get_socket(client_), SHUT_RDWR);
  close_idle_sessions_();
}

std::unexpected<DatabaseError> Session::failed(unsigned code, const char* sql_state, const char* message) {
  DatabaseError error{.code = code, .sql_state = sql_state, .message = message};
  bool is_useless = requires_new_connections(code);
  if (is_useless) close_connections();
  if (is_useless || means_lost_connection(code)) {
    error.kind = DatabaseError::Kind::Connection;
    broken_ = true;
  }
  // Further statements would run outside the transaction, or without the effect of the failed one.
  if (in_transaction_ && error.is_deadlock()) deadlock_ = error;
  return fail(std::move(error));
}

}  // namespace mysql
