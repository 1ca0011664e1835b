#pragma once
// Values that clients have used for a request.
#include <string_view>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

// Success means that the value was never used. Call it outside the request's transaction.
Result<void> insert_idempotency_token(Transactor db, std::string_view idempotency_value);
Result<bool, DatabaseError> is_idempotency_token_used(Transactor db, std::string_view idempotency_value);

}  // namespace mysql_queries
