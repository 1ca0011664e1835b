/*
 * Checks how usage is summed per caller address and how a shared limit restrains each address.
 * Each entry is created while the task's caller holds an address, then given amounts with `set`,
 * and the totals are read back through any entry of the same address.
 */
#include "lib/runtime/usage_by_address.h"

#include <gtest/gtest.h>

#include <thread>

using runtime::UsageByAddress;

static UsageByAddress::Entry entry_of(UsageByAddress& usage, std::string address) {
  runtime::task_values().caller = {std::move(address)};
  // The caller's address is set only while this constructor runs, so the entry has to pick it up
  // here; the reset keeps it from leaking into later entries.
  UsageByAddress::Entry entry(usage);
  runtime::task_values() = {};
  return entry;
}

TEST(UsageByAddress, CountsEachEntryUntilItIsDestroyed) {
  UsageByAddress usage;
  auto first = entry_of(usage, "office");
  std::optional other = entry_of(usage, "home");
  first.set(5);
  other->set(100);
  {
    auto second = entry_of(usage, "office");
    second.set(3);
    EXPECT_EQ(first.address_total(), 8);
    second.set(2);
    EXPECT_EQ(first.address_total(), 7);
    // The closure owns the entry, so it is destroyed with the thread's state, and its 2 must leave
    // the total: 7 becomes 5.
    std::thread([ends_here = std::move(second)] {}).join();
  }
  EXPECT_EQ(first.address_total(), 5);
  // Assigning gives up the 5 counted for "office" and takes over the 100 for "home".
  first = std::move(*other);
  EXPECT_EQ(first.address_total(), 100);
  // Destroying the moved-from entry must not subtract the 100 again.
  other.reset();
  EXPECT_EQ(entry_of(usage, "office").address_total(), 0);
}

TEST(UsageByAddress, AnAddressCannotUseUpASharedLimit) {
  UsageByAddress usage(1000);
  // The 5000 set for the empty address leaves the others' room untouched. The expected bounds
  // match a fifth of what other addresses leave: 1000 / 5 = 200 for the first, then (1000 - 200) /
  // 5 = 160 for the second.
  auto ours = entry_of(usage, ""), first = entry_of(usage, "office"), second = entry_of(usage, "home");
  EXPECT_TRUE(ours.set(5000));
  EXPECT_FALSE(first.set(201));
  EXPECT_EQ(first.address_total(), 0);
  EXPECT_TRUE(first.set(200));
  // A second entry of the same address gets no allowance of its own, because 200 + 1 is already
  // too much.
  EXPECT_FALSE(entry_of(usage, "office").set(1));
  EXPECT_TRUE(second.set(160));
  EXPECT_FALSE(second.set(161));
  EXPECT_FALSE(first.set(201)) << "the old amount is kept";
  EXPECT_EQ(first.address_total(), 200);
  // Lowering an amount works even though 199 is above the (1000 - 160) / 5 = 168 that a new amount
  // would get.
  EXPECT_TRUE(first.set(199));
  first.set(0);
  EXPECT_TRUE(second.set(200));
}
