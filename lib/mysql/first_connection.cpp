#include "lib/mysql/first_connection.h"

#include <errmsg.h>

namespace mysql {

using namespace std::chrono_literals;

Result<void, DatabaseError> open_first_connection(const Pool& pool, std::chrono::seconds patience) {
  auto deadline = runtime::after(patience);
  for (runtime::Clock::duration pause = 50ms;; pause = std::min<runtime::Clock::duration>(2 * pause, 2s)) {
    auto connection = pool.acquire();
    if (connection) return {};
    auto code = connection.error().code;
    bool is_refused = code == CR_CONNECTION_ERROR || code == CR_CONN_HOST_ERROR;
    if (!is_refused || runtime::Clock::now() + pause > deadline) return std::unexpected(std::move(connection).error());
    runtime::sleep_for(pause);
  }
}

Result<Pool> connect(Settings settings) {
  if (settings.max_connections == 0) return fail("the database connection pool must have at least one connection");
  Pool pool(std::move(settings));
  TRY(open_first_connection(pool));
  return pool;
}

}  // namespace mysql
