#include <deque>

#include "lib/mysql/session.h"

namespace mysql {

using namespace std::chrono_literals;

static constexpr auto longest_idle_time = 10min;

// Somebody in the queue. Served with a session, or with none and the right to connect.
struct Waiter {
  runtime::Parker parker;
  std::unique_ptr<Session> session;
  bool served = false;
};

struct Pool::Shared {
  Settings settings;
  Result<ServiceUrl> url;

  std::mutex mutex;
  std::deque<std::unique_ptr<Session>> idle;  // the last used at the end; empty while anybody waits
  size_t open = 0;                            // lent ones, idle ones and those being connected
  std::deque<Waiter*> waiters;

  explicit Shared(Settings from) : settings(std::move(from)), url(parse_service_url(settings.url, "mysql", 3306)) {}

  Result<std::unique_ptr<Session>, DatabaseError> take();
  // A turn with a session from the queue of idle ones, or with none and the right to connect. False: it took too long.
  bool take_turn(std::unique_ptr<Session>& session, runtime::Deadline deadline);
  void give_back(std::unique_ptr<Session> session);  // null: only the right
};

bool Pool::Shared::take_turn(std::unique_ptr<Session>& session, runtime::Deadline deadline) {
  std::unique_lock lock(mutex);
  if (!idle.empty()) {
    session = std::move(idle.back());
    idle.pop_back();
    return true;
  }
  if (open < settings.max_connections) {
    ++open;
    return true;
  }
  Waiter waiter;
  waiters.push_back(&waiter);
  lock.unlock();
  waiter.parker.park(deadline);
  lock.lock();
  if (!waiter.served) std::erase(waiters, &waiter);
  session = std::move(waiter.session);
  return waiter.served;
}

Result<std::unique_ptr<Session>, DatabaseError> Pool::Shared::take() {
  if (!url) return fail(DatabaseError{.kind = DatabaseError::Kind::Connection, .message = url.error().message()});
  auto deadline = runtime::after(settings.acquire_timeout);
  std::unique_ptr<Session> session;
  if (!take_turn(session, deadline)) return fail(DatabaseError{.kind = DatabaseError::Kind::PoolTimedOut});
  if (session && session->answers()) return session;
  session.reset();
  auto fresh = Session::connect(*url, deadline);
  if (!fresh) give_back(nullptr);
  return fresh;
}

void Pool::Shared::give_back(std::unique_ptr<Session> session) {
  std::unique_ptr<Session> unwanted;  // closed after the lock is gone
  if (session && (session->is_broken() || session->in_transaction())) unwanted = std::move(session);
  if (session) session->mark_used();
  std::lock_guard lock(mutex);
  if (!waiters.empty()) {
    Waiter& waiter = *waiters.front();
    waiters.pop_front();
    waiter.session = std::move(session);
    waiter.served = true;
    waiter.parker.unpark();
    return;
  }
  if (!session) {
    --open;
    return;
  }
  idle.push_back(std::move(session));
  if (open > settings.min_connections && runtime::Clock::now() - idle.front()->last_used() > longest_idle_time) {
    unwanted = std::move(idle.front());
    idle.pop_front();
    --open;
  }
}

Pool::Pool(Settings settings) : shared_(std::make_shared<Shared>(std::move(settings))) {}

Result<Connection, DatabaseError> Pool::acquire() const { return Connection(shared_, TRY(shared_->take())); }

Result<Transaction, DatabaseError> Pool::begin() const {
  auto connection = TRY(acquire());
  TRY(connection.session_->begin());
  return Transaction(std::move(connection));
}

Connection::Connection(std::shared_ptr<Pool::Shared> pool, std::unique_ptr<Session> session)
    : pool_(std::move(pool)), session_(std::move(session)) {}
Connection::Connection(Connection&&) noexcept = default;
Connection& Connection::operator=(Connection&& other) noexcept {
  std::swap(pool_, other.pool_);
  std::swap(session_, other.session_);
  return *this;
}
Connection::~Connection() {
  if (session_) pool_->give_back(std::move(session_));
}

Transaction::~Transaction() {
  Session* session = connection_.session_.get();
  if (session && session->in_transaction()) (void)session->rollback();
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
