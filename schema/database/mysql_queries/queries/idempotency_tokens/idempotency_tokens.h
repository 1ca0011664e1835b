#pragma once
// Idempotency tokens that clients have already used for a request.
#include <string_view>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

// Marks the value as used. Fails if it was used before. In a transaction, the value only counts as used once the
// transaction has been committed. If it is rolled back, the same request can be sent again.
Result<void> insert_idempotency_token(Transactor db, std::string_view idempotency_value);
Result<bool, DatabaseError> is_idempotency_token_used(Transactor db, std::string_view idempotency_value);

}  // namespace mysql_queries
