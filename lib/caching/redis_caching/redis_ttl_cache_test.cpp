/*
 * Runs the cache against a Redis for tests, with small Voice records as values. Results are read
 * back through the cache and, where the stored form matters, with plain commands on the key that
 * starts with "_c:". Some tests also use such commands to plant values that the cache would not
 * write itself.
 */
#include "lib/caching/redis_caching/redis_ttl_cache.h"

#include <gtest/gtest.h>

#include "tests/testing/test_redis.h"

// Has one plain and one optional field, because the two differ in whether null is accepted.
struct Voice {
  std::string title;
  std::optional<int> plays;
  bool operator==(const Voice&) const = default;
};

TEST(RedisTtlCache, KeepsRecordsForItsTimeToLive) {
  auto redis = test_redis();
  RedisTtlCache cache(redis, std::chrono::seconds(100));
  cache.delete_from_cache("voice:1");
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:1"), std::nullopt);

  cache.persist_to_cache("voice:1", Voice{"Ana", 3});
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:1"), (Voice{"Ana", 3}));
  EXPECT_EQ(redis.command("GET", "_c:voice:1")->string, R"({"title":"Ana","plays":3})");
  auto time_to_live = redis.command("TTL", "_c:voice:1")->integer;
  // A range, as some seconds may pass between the write and this question.
  EXPECT_TRUE(time_to_live > 90 && time_to_live <= 100) << time_to_live;

  cache.delete_from_cache("voice:1");
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:1"), std::nullopt);
}

TEST(RedisTtlCache, DoesNotStoreWhatWasDeletedForGood) {
  RedisTtlCache cache(test_redis(), std::chrono::seconds(100));
  for (std::string key : {"voice:1", "voice:2"}) cache.persist_to_cache(key, Voice{"Ana", 3});
  cache.delete_for_good("voice:1");
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:1"), std::nullopt);
  // The marker of "voice:1" lasts 100 seconds, so its new value is removed again at once.
  // "voice:2" has no marker and shows that a normal write replaces the 3 by 4.
  for (std::string key : {"voice:1", "voice:2"}) cache.persist_to_cache(key, Voice{"Ana", 4});
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:1"), std::nullopt);
  EXPECT_EQ(cache.get_from_cache<Voice>("voice:2"), (Voice{"Ana", 4}));
}

TEST(RedisTtlCache, ReadsOnlyCompleteRecordsOfOtherVersions) {
  auto redis = test_redis();
  RedisTtlCache cache(redis, std::chrono::seconds(100));
  // An unknown field is ignored, but a missing one makes the record incomplete, even if it is
  // optional and could have been null. A number written as text is refused as well.
  for (auto [kept, expected] : {std::pair(R"({"title":"Ana","plays":null})", true),
                                {R"({"title":"Ana","genre":"jazz","plays":null})", true},
                                {R"({"title":"Ana"})", false},
                                {R"({"plays":3})", false},
                                {R"({"title":"Ana","plays":"3"})", false},
                                {"", false}}) {
    ASSERT_TRUE(redis.command("SET", "_c:voice:2", kept));
    EXPECT_EQ(cache.get_from_cache<Voice>("voice:2").has_value(), expected) << kept;
  }
}

TEST(RedisTtlCache, ReturnsNothingIfRedisIsDownOrHasAnotherTypeOfValue) {
  auto redis = test_redis();
  // RPUSH fails on a key that holds a string, so "voice:2" must not be left over from another
  // test.
  ASSERT_TRUE(redis.command("RPUSH", "_c:voice:2", "a list"));
  // The first pool answers GET with an error because the value is a list. The second is meant to
  // find no server at all.
  for (const auto& pool : {redis, redis::Pool({.url = "redis://127.0.0.1:1"})})
    EXPECT_EQ(RedisTtlCache(pool, std::chrono::seconds(100)).get_from_cache<Voice>("voice:2"), std::nullopt);
}
