#pragma once
#include "lib/mysql/mysql.h"

namespace mysql {

// Checks at the start of a program that the database can be reached. Fails at once if the host name or the password is
// wrong. If the server refuses connections, keeps trying for `patience`, because it may be starting at the same time.
Result<void, DatabaseError> open_first_connection(const Pool& pool,
                                                  std::chrono::seconds patience = std::chrono::seconds(30));

// Creates a pool and opens its first connection with open_first_connection().
Result<Pool> connect(Settings settings);

}  // namespace mysql
