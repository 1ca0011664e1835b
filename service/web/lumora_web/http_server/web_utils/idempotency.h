#pragma once
// Clients send a token of their own with what must not happen twice.
#include <string_view>

#include "lib/mysql/mysql.h"

// False when the token was used before, or when nobody can tell. It counts as used from then on, whatever becomes of
// the request, which is taken to its end though its client leaves: he may not send it again.
bool spend_idempotency_token(const mysql::Pool& mysql, std::string_view token);
