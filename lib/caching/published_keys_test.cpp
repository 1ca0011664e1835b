/*
 * Checks how callers of PublishedKeys share one fetch. The fetching function counts its calls and
 * returns the count, so an expected number tells which fetch an answer came from. Ten spawned
 * callers announce themselves in `asking`, and the first fetch is held open until all have done
 * so. The tests then compare what the callers received with what the next call gets.
 */
#include "lib/caching/published_keys.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;

TEST(PublishedKeys, AreFetchedOnceForSimultaneousCallers) {
  on_loop_and_thread([] {
    constexpr int all = 10;
    std::atomic<int> fetched = 0, asking = 0, answered = 0;
    PublishedKeys<int> keys(
        [&]() -> Result<int> {
          // `asking` is never reset, so later fetches pass here at once.
          eventually([&] { return asking >= all; });
          if (++fetched == 1) return fail("not yet");
          return fetched.load();
        },
        24h);
    auto ask_together = [&](int expected) {
      answered = 0;
      for (int i = 0; i < all; ++i)
        runtime::spawn([&, expected] {
          ++asking;
          answered += keys.get().value_or(0) == expected;
        });
      EXPECT_TRUE(eventually([&] { return answered == all; }));
    };
    ask_together(0);
    EXPECT_EQ(fetched, 1);
    EXPECT_TRUE(eventually([&] { return keys.get().has_value(); }));
    ask_together(2);
    EXPECT_EQ(keys.get_newer().value(), 3);
    EXPECT_EQ(keys.get_newer().value(), 3);  // within the same minute
    EXPECT_EQ(keys.get().value(), 3);
  });
}

TEST(PublishedKeys, AnExceptionReachesAllWaitingCallers) {
  on_loop_and_thread([] {
    constexpr int all = 10;
    std::atomic<int> fetched = 0, asking = 0, thrown = 0, ended = 0;
    PublishedKeys<int> keys(
        [&]() -> Result<int> {
          if (++fetched > 1) return fetched.load();
          eventually([&] { return asking == all; });
          // A caller raises `asking` before it calls get(), so the pause gives the last ones time
          // to start waiting.
          runtime::sleep_for(100ms);
          throw std::runtime_error("no memory");
        },
        24h);
    for (int i = 0; i < all; ++i)
      runtime::spawn([&] {
        ++asking;
        try {
          (void)keys.get();
        } catch (const std::runtime_error&) { ++thrown; }
        ++ended;
      });
    EXPECT_TRUE(eventually([&] { return ended == all; }));
    // Not necessarily ten: a caller that is late despite the pause may start the second fetch and
    // get 2.
    EXPECT_GT(thrown, 1);
    EXPECT_EQ(keys.get().value(), 2);
  });
}
