#include "lib/runtime/usage_by_address.h"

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
  auto first = entry_of(tally, "office");
  std::optional other = entry_of(tally, "home");
  first.set(5);
  other->set(100);
  {
    auto second = entry_of(tally, "office");
    second.set(3);
    EXPECT_EQ(first.of_address(), 8);
    second.set(2);
    EXPECT_EQ(first.of_address(), 7);
    std::thread([ends_here = std::move(second)] {}).join();
  }
  EXPECT_EQ(first.of_address(), 5);
  first = std::move(*other);
  EXPECT_EQ(first.of_address(), 100);
  other.reset();
  EXPECT_EQ(entry_of(tally, "office").of_address(), 0);
}

TEST(Tally, LeavesOthersSomeOfWhatAllShare) {
  Tally tally(1000);
  auto ours = entry_of(tally, ""), first = entry_of(tally, "office"), second = entry_of(tally, "home");
  EXPECT_TRUE(ours.set(5000));
  EXPECT_FALSE(first.set(201));
  EXPECT_EQ(first.of_address(), 0);
  EXPECT_TRUE(first.set(200));
  EXPECT_FALSE(entry_of(tally, "office").set(1));
  EXPECT_TRUE(second.set(160));
  EXPECT_FALSE(second.set(161));
  EXPECT_FALSE(first.set(201)) << "it keeps what it has";
  EXPECT_EQ(first.of_address(), 200);
  EXPECT_TRUE(first.set(199));
  first.set(0);
  EXPECT_TRUE(second.set(200));
}
