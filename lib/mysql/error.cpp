#include "lib/mysql/mysql.h"

#include <mysqld_error.h>

std::string DatabaseError::display() const {
  switch (kind) {
    case Kind::Server: return code ? fmt::format("{} ({} {})", message, code, sql_state) : message;
    case Kind::Connection: return "no database connection: " + message;
    case Kind::PoolTimedOut: return "timed out while waiting for a database connection";
    case Kind::RowNotFound: return "no rows returned by a query that expects one";
    case Kind::ColumnDecode: return message;
  }
  return message;
}

bool DatabaseError::is_deadlock() const { return code == ER_LOCK_DEADLOCK || code == ER_LOCK_WAIT_TIMEOUT; }

// The message looks like "Duplicate entry 'x' for key 'users.username'", but in the server's language. In all
// languages, the key is the last text in quotes. The value before it may contain anything.
std::optional<std::string> DatabaseError::duplicate_key() const {
  if (kind != Kind::Server || code != ER_DUP_ENTRY) return std::nullopt;
  std::string_view key = std::string_view(message).substr(0, message.rfind('\''));
  key = key.substr(key.rfind('\'') + 1);
  return std::string(key.substr(key.find('.') + 1));  // MySQL puts the table before the key, MariaDB doesn't
}
