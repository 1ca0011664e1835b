#pragma once
// For tests of two changes at once: the first stays uncommitted until the second has to wait for it.
#include <gtest/gtest.h>

#include "tests/testing/eventually.h"
#include "tests/testing/test_database.h"

inline void wait_for_blocked_statement(const TestDatabase& db) {
  // No statement of such a test takes so long unless it waits.
  EXPECT_TRUE(eventually([&] {
    return must(Transactor(db).fetch_one<bool>(R"(
        SELECT COUNT(*) > 0
        FROM information_schema.processlist
        WHERE db = DATABASE() AND id != CONNECTION_ID() AND command = 'Execute' AND time_ms > 100)"));
  }));
}
