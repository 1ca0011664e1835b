#pragma once
// Locks the user's row until the transaction ends. Use this for changes that must happen only once per user: every
// other transaction that locks the same user waits for this one.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

inline Result<void, DatabaseError> lock_user(mysql::Transaction& transaction, const UserToken& user) {
  TRY(Transactor(transaction).fetch_optional<uint64_t>("SELECT id FROM users WHERE token = ? FOR UPDATE", user));
  return {};
}

}  // namespace mysql_queries
