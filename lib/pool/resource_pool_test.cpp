/*
 * Tests who gets a permit, using a resource that is always reusable and alive. The pool learns the
 * caller's address from the task values, which acquire_for() sets before each attempt and resets
 * at the end.
 */
#include "lib/pool/resource_pool.h"

#include <gtest/gtest.h>

#include "lib/runtime/long_wait.h"

namespace {

struct Connection {
  bool is_reusable() const { return true; }
  bool is_alive(runtime::Clock::duration) const { return true; }
};

// Returns which of the callers get a connection. Each is a different user of its address and keeps the connection.
std::vector<bool> acquire_for(const std::vector<std::string>& addresses, ResourcePool<Connection>& pool) {
  std::vector<std::optional<runtime::FairSemaphore::Permit>> permits;
  std::vector<bool> acquired;
  for (const auto& address : addresses) {
    runtime::task_values().caller = {address, std::to_string(permits.size())};
    std::unique_ptr<Connection> connection;
    // The deadline is now, so a caller without a free permit gets nullopt instead of waiting.
    permits.push_back(pool.acquire(connection, runtime::Clock::now()));
    acquired.push_back(permits.back().has_value());
  }
  // Frees the permits, so that the next call can use the same pool.
  permits.clear();
  runtime::task_values() = {};
  return acquired;
}

}  // namespace

TEST(ResourcePool, KeepsAQuarterForAddressesThatHaveNone) {
  ResourcePool<Connection> pool(4, 0);
  EXPECT_EQ(acquire_for({"a", "a", "a", "a"}, pool), (std::vector{true, true, true, false}));
  // Of 4 permits, 3 are shared and 1 is reserved. "a" takes the shared ones and the first "b" the
  // reserved one, which leaves none for "c".
  EXPECT_EQ(acquire_for({"a", "a", "a", "b", "b", "c"}, pool), (std::vector{true, true, true, true, false, false}));
  EXPECT_EQ(acquire_for({"", "", "", "", ""}, pool), (std::vector{true, true, true, true, false}));
}

TEST(ResourcePool, TheHolderOfAConnectionMustNotStartALongWait) {
  ResourcePool<Connection> pool(4, 0);
  std::unique_ptr<Connection> connection;
  {
    auto permit = pool.acquire(connection, runtime::never);
    // The permit alone counts: no connection was idle, so `connection` is still null.
    EXPECT_DEATH(runtime::assert_no_resource_held(), "while it was holding a connection");
  }
  runtime::assert_no_resource_held();
}
