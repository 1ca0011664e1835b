#pragma once
// Values that clients have used for a request.
#include <string_view>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

// Success means that the value was never used. Call it outside the request's transaction.
Result<void> insert_idempotency_token(Transactor db, std::string_view idempotency_value);
// For a request of which nothing was done: its value can be used once more.
Result<void, DatabaseError> delete_idempotency_token(Transactor db, std::string_view idempotency_value);

}  // namespace mysql_queries
