#pragma once
// For what must happen only once to a user: whoever else locks the same user waits until this transaction has ended.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

inline Result<void, DatabaseError> lock_user(mysql::Transaction& transaction, const UserToken& user) {
  TRY(Transactor(transaction).fetch_optional<uint64_t>("SELECT id FROM users WHERE token = ? FOR UPDATE", user));
  return {};
}

}  // namespace mysql_queries
