#include <gtest/gtest.h>

#include <thread>

#include "lib/caching/arc_ttl_sieve.h"
#include "lib/caching/single_item_ttl_cache.h"

using namespace std::chrono_literals;

using Cache = ArcTtlSieve<char, int>;

static std::string kept(const Cache& cache, std::string_view keys) {
  std::string kept;
  for (char key : keys)
    if (cache.get_copy(key)) kept += key;
  return kept;
}

TEST(ArcTtlSieve, EvictsTheOldestThatNobodyAskedForSinceTheLastLook) {
  auto cache = *Cache::with_capacity_and_ttl_duration(3, 1h);
  for (char key : std::string("abc")) cache.store_copy(key, key);
  EXPECT_TRUE(cache.get_copy('a'));
  cache.store_copy('d', 1);  // passes over a, which was asked for, and takes b
  EXPECT_FALSE(cache.get_copy('b'));
  cache.store_copy('e', 1);  // goes on behind b and takes c
  EXPECT_FALSE(cache.get_copy('c'));
  cache.store_copy('f', 1);  // d, not a: the search has not come round yet
  EXPECT_EQ(kept(cache, "abcdef"), "aef");
}

TEST(ArcTtlSieve, FindsRoomWhenEverythingWasAskedFor) {
  auto cache = *Cache::with_capacity_and_ttl_duration(3, 1h);
  for (char key : std::string("abc")) cache.store_copy(key, key);
  EXPECT_EQ(kept(cache, "abc"), "abc");
  cache.store_copy('d', 1);
  EXPECT_EQ(kept(cache, "abcd"), "bcd");
}

TEST(ArcTtlSieve, ReplacesValuesAndSharesThemWithItsCopies) {
  auto cache = *Cache::with_capacity_and_ttl_duration(1, 1h);
  auto copy = cache;
  cache.store_copy('a', 1);
  copy.store_copy('a', 2);
  EXPECT_EQ(cache.get_copy('a'), 2);
}

TEST(ArcTtlSieve, ForgetsAfterItsTime) {
  auto cache = *Cache::with_capacity_and_ttl_duration(2, 20ms);
  cache.store_copy('a', 1);
  EXPECT_TRUE(cache.get_copy('a'));
  std::this_thread::sleep_for(25ms);
  EXPECT_FALSE(cache.get_copy('a'));
  for (char key : std::string("bcd")) cache.store_copy(key, 1);
  EXPECT_EQ(kept(cache, "bcd"), "cd");
}

TEST(ArcTtlSieve, NeedsACapacity) {
  auto cache = Cache::with_capacity_and_ttl_duration(0, 1h);
  ASSERT_FALSE(cache);
  EXPECT_EQ(cache.error().message(), "capacity must be greater than 0");
}

TEST(SingleItemTtlCache, GivesAnExpiredValueOnlyWhenAskedToAndThenAgainFresh) {
  auto cache = SingleItemTtlCache<int>::create_with_duration(30ms);
  EXPECT_FALSE(cache.grab_copy_without_bump_if_unexpired());
  EXPECT_FALSE(cache.grab_even_expired_and_bump());
  cache.store_copy(1);
  EXPECT_EQ(cache.grab_copy_without_bump_if_unexpired(), 1);
  std::this_thread::sleep_for(35ms);
  EXPECT_FALSE(cache.grab_copy_without_bump_if_unexpired());
  EXPECT_EQ(cache.grab_even_expired_and_bump(), 1);
  EXPECT_EQ(cache.grab_copy_without_bump_if_unexpired(), 1);
}
