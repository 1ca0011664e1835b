#pragma once
#include "lib/mysql/mysql.h"

namespace mysql {

// For the start of a program: finds a wrong address or password at once, but has patience with a server that starts at
// the same time.
Result<void, DatabaseError> open_first_connection(const Pool& pool,
                                                  std::chrono::seconds patience = std::chrono::seconds(30));

// A pool whose first connection has been opened so.
Result<Pool> connect(Settings settings);

}  // namespace mysql
