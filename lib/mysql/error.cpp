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

// The message looks like "Duplicate entry 'x' for key 'users.username'". The value may contain anything, so the key is
// searched for from the end.
std::optional<std::string> DatabaseError::duplicate_key() const {
  static constexpr std::string_view before_key = " for key '";
  if (kind != Kind::Server || sql_state != "23000" || message.find("Duplicate entry") == message.npos)
    return std::nullopt;
  size_t start = message.rfind(before_key);
  if (start == message.npos) return std::nullopt;
  std::string_view key = std::string_view(message).substr(start + before_key.size());
  key = key.substr(0, key.find('\''));
  return std::string(key.substr(key.find('.') + 1));  // MySQL puts the table before the key, MariaDB doesn't
}
