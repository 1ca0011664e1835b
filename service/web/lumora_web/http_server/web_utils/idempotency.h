#pragma once
// Clients send an idempotency token with each request that must not be processed twice.
#include <string_view>

#include "lib/mysql/mysql.h"

// Marks the token as used. Returns false if it was used before, or if the database failed. The token stays used even if
// the request fails later. The client therefore can't repeat the request, so from now on it is completed even if the
// client disconnects.
bool spend_idempotency_token(const mysql::Pool& mysql, std::string_view token);
