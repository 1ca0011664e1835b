#pragma once
// Helps to test two simultaneous changes: the test leaves the first one uncommitted until the second waits for its
// locks.
#include <gtest/gtest.h>

#include "tests/testing/eventually.h"
#include "tests/testing/test_database.h"

inline void wait_for_blocked_statement(Transactor db) {
  // A statement of such a test takes this long only if it waits for a lock. MySQL doesn't have the column `time_ms`,
  // and its `time` may be 1 after a moment.
  EXPECT_TRUE(eventually([&] {
    return must(db.fetch_one<bool>(R"(
        SELECT COUNT(*) > 0
        FROM information_schema.processlist
        WHERE db = DATABASE() AND id != CONNECTION_ID() AND command = 'Execute'
          AND /*M!101000 time_ms > 100 */ /*!80000 time > 1 */)"));
  }));
}
