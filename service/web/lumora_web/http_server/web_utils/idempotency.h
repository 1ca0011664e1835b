#pragma once
// Clients send a token of their own with what must not happen twice.
#include <string_view>

#include "lib/mysql/mysql.h"

// False when the token was used before, or when nobody can tell. It counts as used from then on, whatever becomes of
// the request, unless its client has left.
bool spend_idempotency_token(const mysql::Pool& mysql, std::string_view token);
// After a request has failed. When that was because its client had left before his turn came, nothing was stored or
// paid, and he may send it again with the same token.
void free_idempotency_token_if_client_has_left(const mysql::Pool& mysql);
