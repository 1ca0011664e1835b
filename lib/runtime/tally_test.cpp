/*
 * Checks the sums per address as entries change, move and end. An entry keeps the address it was
 * created with, so entry_of() can reset the task's values at once.
 */
#include "lib/runtime/tally.h"

#include <gtest/gtest.h>

#include <thread>

using runtime::Tally;

static Tally::Entry entry_of(Tally& tally, std::string address) {
  runtime::task_values().caller = {std::move(address)};
  Tally::Entry entry(tally);
  runtime::task_values() = {};
  return entry;
}

TEST(Tally, KnowsWhatEachAddressHoldsUntilItEnds) {
  Tally tally;
  auto first = entry_of(tally, "office"), ours = entry_of(tally, "");
  std::optional other = entry_of(tally, "home");
  EXPECT_EQ(first.set(5), 5);
  EXPECT_EQ(other->set(100), 100);
  EXPECT_EQ(ours.set(1000), 0);
  {
    auto second = entry_of(tally, "office");
    EXPECT_EQ(second.set(3), 8);
    EXPECT_EQ(second.set(2), 7);
    // The entry ends with the lambda that now owns it, which takes its 2 off the sum.
    std::thread([ends_here = std::move(second)] {}).join();
  }
  EXPECT_EQ(tally.held_by("office"), 5);
  // Assignment swaps, so the 5 of the office now belong to the other entry and end with it.
  first = std::move(*other);
  EXPECT_EQ(first.of_address(), 100);
  other.reset();
  EXPECT_EQ(tally.held_by("office"), 0);
}
