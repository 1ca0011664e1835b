/*
 * Lends database sessions to callers and takes them back. Pool::Shared checks the URL, waits for a
 * permit and connects only if no idle session came with it. A Connection owns the session together
 * with a share of the pool's state, and its destructor returns the session. A Transaction wraps a
 * Connection and rolls back if it is still open when destroyed. Transactor::run uses the session
 * it has, or else borrows one for a single statement.
 */
#include "lib/log/log.h"
#include "lib/mysql/session.h"
#include "lib/pool/resource_pool.h"

namespace mysql {

struct Pool::Shared {
  // Must stay the first member, because the initializers of url and sessions read it after `from`
  // has been moved away.
  Settings settings;
  Result<DatabaseUrl> url;
  ResourcePool<Session> sessions;

  explicit Shared(Settings from)
      : settings(std::move(from)),
        url(parse_database_url(settings.url)),
        sessions(settings.max_connections, settings.min_connections) {}

  Result<std::unique_ptr<Session>, DatabaseError> take() {
    if (!url) return fail(DatabaseError{.kind = DatabaseError::Kind::Connection, .message = url.error().message()});
    auto deadline = runtime::after(settings.acquire_timeout);
    std::unique_ptr<Session> session;
    auto permit = sessions.acquire(session, deadline);
    if (!permit) return fail(DatabaseError{.kind = DatabaseError::Kind::PoolTimedOut});
    // Connecting gets the same deadline as the wait for the permit, so both share one
    // acquire_timeout.
    if (!session) session = TRY(Session::connect(*url, deadline, [this] { sessions.close_idle(); }));
    session->permit = std::move(permit);
    return session;
  }
};

Pool::Pool(Settings settings) : shared_(std::make_shared<Shared>(std::move(settings))) {}

Result<Connection, DatabaseError> Pool::acquire() const {
  auto session = shared_->take();
  // Logged here because queries acquire their connections themselves, so that a caller would log this as an error of
  // its query.
  if (!session) log_warn("MySql pool error: {}", session.error().display());
  return Connection(shared_, TRY(std::move(session)));
}

Result<Transaction, DatabaseError> Pool::begin() const {
  auto connection = TRY(acquire());
  TRY(connection.session_->begin());
  return Transaction(std::move(connection));
}

Connection::Connection(std::shared_ptr<Pool::Shared> pool, std::unique_ptr<Session> session)
    : pool_(std::move(pool)), session_(std::move(session)) {}
Connection::Connection(Connection&&) noexcept = default;
Connection& Connection::operator=(Connection&& other) noexcept {
  // After the swap, the other object holds this one's former session and returns it when
  // destroyed.
  std::swap(pool_, other.pool_);
  std::swap(session_, other.session_);
  return *this;
}
Connection::~Connection() {
  if (!session_) return;
  // The permit is taken out so that it doesn't go into the pool with the session. It lives until
  // this destructor ends, when the session has already been handed back.
  auto permit = std::exchange(session_->permit, {});
  pool_->sessions.release(std::move(session_));
}

Transaction::~Transaction() {
  // The session is null after a move. This body runs before connection_ is destroyed, so the
  // rollback precedes the session's return.
  Session* session = connection_.session_.get();
  if (session && session->in_transaction()) (void)session->rollback();  // if this fails, the pool closes the connection
}
Result<void, DatabaseError> Transaction::commit() { return connection_.session_->commit(); }
Result<void, DatabaseError> Transaction::rollback() { return connection_.session_->rollback(); }
bool Transaction::is_deadlocked() const { return connection_.session_->is_deadlocked(); }

}  // namespace mysql

Result<mysql::Outcome, DatabaseError> Transactor::run(std::string_view sql, const mysql::Parameters& parameters,
                                                      const reflect::Type* row, void* (*append)(void* rows),
                                                      void* rows) const {
  if (session_) return session_->run(sql, parameters, row, append, rows);
  auto connection = TRY(pool_->acquire());
  return connection.session_->run(sql, parameters, row, append, rows);
}
