#include "lib/pool/resource_pool.h"

#include <gtest/gtest.h>

#include "lib/runtime/long_wait.h"

namespace {

struct Connection {
  bool is_reusable() const { return true; }
  bool answers(runtime::Clock::duration) const { return true; }
};

// Who gets a connection, one user of each address after the other, while all who do keep it.
std::vector<bool> lend_to(const std::vector<std::string>& addresses, Lender<Connection>& lender) {
  std::vector<std::optional<runtime::Places::Place>> places;
  std::vector<bool> lent;
  for (const auto& address : addresses) {
    runtime::task_values().caller = {address, std::to_string(places.size())};
    std::unique_ptr<Connection> connection;
    places.push_back(lender.take(connection, runtime::Clock::now()));
    lent.push_back(places.back().has_value());
  }
  places.clear();
  runtime::task_values() = {};
  return lent;
}

}  // namespace

TEST(Lender, KeepsAQuarterForAddressesThatHaveNone) {
  Lender<Connection> lender(4, 0);
  EXPECT_EQ(lend_to({"a", "a", "a", "a"}, lender), (std::vector{true, true, true, false}));
  EXPECT_EQ(lend_to({"a", "a", "a", "b", "b", "c"}, lender), (std::vector{true, true, true, true, false, false}));
  EXPECT_EQ(lend_to({"", "", "", "", ""}, lender), (std::vector{true, true, true, true, false}));
}

TEST(Lender, WhoHasAConnectionMustNotWaitLongForOtherThings) {
  Lender<Connection> lender(4, 0);
  std::unique_ptr<Connection> connection;
  {
    auto place = lender.take(connection, runtime::never);
    EXPECT_DEATH(runtime::begin_long_wait(), "while it was holding a connection");
  }
  runtime::begin_long_wait();
}
