#pragma once
// Helps to test two simultaneous changes: the test leaves the first one uncommitted until the second waits for its
// locks.
#include <gtest/gtest.h>

#include "tests/testing/eventually.h"
#include "tests/testing/test_database.h"

// The table of all connections to the server. On MySQL, the one in information_schema can't be read while any program
// runs a statement with an emoji.
inline constexpr std::string_view processlist =
    "/*M!101000 information_schema.processlist */ /*!80000 performance_schema.processlist */";

inline void wait_for_blocked_statement(Transactor db, int statements = 1) {
  // A statement of such a test takes this long only if it waits for a lock. MySQL doesn't have the column `time_ms`,
  // and its `time` may be 1 after a moment.
  auto is_waiting = fmt::format(R"(
      SELECT COUNT(*) >= {}
      FROM {}
      WHERE db = DATABASE() AND id != CONNECTION_ID() AND command = 'Execute'
        AND /*M!101000 time_ms > 100 */ /*!80000 time > 1 */)",
                                statements, processlist);
  EXPECT_TRUE(eventually([&] {
    auto found = db.fetch_one<bool>(is_waiting);
    // This must not throw: the second change's thread would then be joined before the first change ends, and wait for
    // its locks in vain.
    if (!found) ADD_FAILURE() << found.error().display();
    return found.value_or(true);
  }));
}
