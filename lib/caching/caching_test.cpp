/*
 * Tests the three caches with a clock that stands still until a test moves it, so lifetimes can be
 * checked to the exact limit without waiting. The time is shared by all tests and is not reset,
 * which doesn't matter because each test creates its own cache and only adds to the time.
 */
#include <gtest/gtest.h>

#include "lib/caching/arc_ttl_sieve.h"
#include "lib/caching/multi_item_ttl_cache.h"
#include "lib/caching/single_item_ttl_cache.h"

using namespace std::chrono_literals;

// Inherits the types of the steady clock and hides its now().
struct TestClock : std::chrono::steady_clock {
  static inline time_point time = std::chrono::steady_clock::now();
  static time_point now() { return time; }
};

using Cache = ArcTtlSieve<char, int, TestClock>;

// Returns those of `keys` that are still cached. Each successful lookup also marks the value as
// read and so protects it from the next search; call this last unless you want that.
static std::string kept(const Cache& cache, std::string_view keys) {
  std::string kept;
  for (char key : keys)
    if (cache.get_copy(key)) kept += key;
  return kept;
}

TEST(ArcTtlSieve, EvictsTheOldestValueThatWasNotReadSinceTheLastSearch) {
  auto cache = *Cache::with_capacity_and_ttl_duration(3, 1h);
  for (char key : std::string("abc")) cache.store_copy(key, key);
  EXPECT_TRUE(cache.get_copy('a'));
  cache.store_copy('d', 1);  // skips a, which was read, and evicts b
  EXPECT_FALSE(cache.get_copy('b'));
  cache.store_copy('e', 1);  // continues after b and evicts c
  EXPECT_FALSE(cache.get_copy('c'));
  cache.store_copy('f', 1);  // evicts d, not a, because the search has not started over yet
  EXPECT_EQ(kept(cache, "abcdef"), "aef");
}

TEST(ArcTtlSieve, EvictsAValueEvenIfAllWereRead) {
  auto cache = *Cache::with_capacity_and_ttl_duration(3, 1h);
  for (char key : std::string("abc")) cache.store_copy(key, key);
  // Marks all three as read. The search for room for d then clears the three marks, starts over at
  // a and evicts it.
  EXPECT_EQ(kept(cache, "abc"), "abc");
  cache.store_copy('d', 1);
  EXPECT_EQ(kept(cache, "abcd"), "bcd");
}

TEST(ArcTtlSieve, ReplacesValuesAndSharesThemWithItsCopies) {
  auto cache = *Cache::with_capacity_and_ttl_duration(1, 1h);
  auto copy = cache;  // NOLINT(performance-unnecessary-copy-initialization)
  cache.store_copy('a', 1);
  // Replaces the value in place, so even a full cache with one entry evicts nothing.
  copy.store_copy('a', 2);
  EXPECT_EQ(cache.get_copy('a'), 2);
}

TEST(ArcTtlSieve, RemovesExpiredValues) {
  auto cache = *Cache::with_capacity_and_ttl_duration(2, 10s);
  cache.store_copy('a', 1);
  TestClock::time += 9s;
  EXPECT_TRUE(cache.get_copy('a'));
  // Exactly 10 seconds after storing, the value has expired. The read at 9 seconds didn't extend
  // its life.
  TestClock::time += 1s;
  EXPECT_FALSE(cache.get_copy('a'));
  // With room for two, b and c fit, and d evicts b, the oldest one not read.
  for (char key : std::string("bcd")) cache.store_copy(key, 1);
  EXPECT_EQ(kept(cache, "bcd"), "cd");
}

// With no room at all, the first store would search an empty list for something to evict.
TEST(ArcTtlSieve, NeedsACapacity) {
  auto cache = Cache::with_capacity_and_ttl_duration(0, 1h);
  ASSERT_FALSE(cache);
  EXPECT_EQ(cache.error().message(), "capacity must be greater than 0");
}

TEST(SingleItemTtlCache, ReturnsAnExpiredValueOnlyOnRequestAndThenTreatsItAsFresh) {
  auto cache = SingleItemTtlCache<int, TestClock>::create_with_duration(10s);
  EXPECT_FALSE(cache.grab_copy_without_bump_if_unexpired());
  EXPECT_FALSE(cache.grab_even_expired_and_bump());
  cache.store_copy(1);
  TestClock::time += 9s;
  EXPECT_EQ(cache.grab_copy_without_bump_if_unexpired(), 1);
  TestClock::time += 1s;
  EXPECT_FALSE(cache.grab_copy_without_bump_if_unexpired());
  // Returning the expired value restarts its lifetime, so the normal lookup finds it again.
  EXPECT_EQ(cache.grab_even_expired_and_bump(), 1);
  EXPECT_EQ(cache.grab_copy_without_bump_if_unexpired(), 1);
}

TEST(MultiItemTtlCache, ReadingAValueDoesNotExtendItsLifetime) {
  auto cache = MultiItemTtlCache<char, int, TestClock>::create_with_duration(10s);
  cache.store_copy('a', 1);
  cache.store_copy('b', 2);
  // Unlike in ArcTtlSieve, a value is still valid at exactly its lifetime and expires one
  // nanosecond later. Storing b again gives it a new start.
  TestClock::time += 10s;
  cache.store_copy('b', 3);
  EXPECT_EQ(cache.copy_without_bump_if_unexpired('a'), 1);
  TestClock::time += 1ns;
  EXPECT_FALSE(cache.copy_without_bump_if_unexpired('a'));
  EXPECT_EQ(cache.copy_without_bump_if_unexpired('b'), 3);
}
