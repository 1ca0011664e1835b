/*
 * Checks how many may work at once and in which order waiting callers get their turn. The tests on
 * order take places directly on the test's thread, then let order_of() queue tasks on a loop and
 * give one place back.
 */
#include "lib/runtime/places.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"

TEST(Places, LetOnlySoManyWorkAtOnceAndEverybodyInTheEnd) {
  runtime::Places places(2);
  std::atomic<int> begun = 0, working = 0, done = 0;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto place = places.take();
      ++begun;
      EXPECT_LE(++working, 2);
      // Nobody goes on before a second task has begun, so the test also fails if only one at a
      // time is let in.
      EXPECT_TRUE(eventually([&] { return begun >= 2; }));
      runtime::sleep_for(std::chrono::milliseconds(5));
      --working;
      ++done;
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(done, 7);
}

// Lets callers queue while there is no place, and gives one back. Tells in which order they had theirs.
static std::string order_of(const std::vector<std::string>& callers, runtime::Places& places,
                            std::optional<runtime::Places::Place>& given_back) {
  std::string order;
  std::mutex mutex;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (const auto& caller : callers)
    loop.spawn([&] {
      runtime::task_values().caller = caller;
      auto place = places.take();
      std::lock_guard lock(mutex);
      // Written while the place is still held, so with a single free place the next caller can
      // only write after this one.
      order += caller + " ";
    });
  loop.spawn([&] {
    // Gives the callers above time to queue before the place comes back.
    runtime::sleep_for(std::chrono::milliseconds(100));
    given_back.reset();
  });
  loop.stop();
  loop.run();
  return order;
}

TEST(Places, OneCallerLeavesRoomForOthersWhoComeNext) {
  runtime::Places places(3);
  auto& caller = runtime::task_values().caller;
  caller = "greedy";
  auto first = places.take_if_free(), second = places.take_if_free();
  EXPECT_TRUE(first && second);
  // One place is still free, but a caller may hold at most 3 - 1 = 2.
  EXPECT_FALSE(places.take_if_free());
  caller = "other";
  auto of_other = places.take_if_free();
  EXPECT_TRUE(of_other);
  caller.clear();
  EXPECT_FALSE(places.take_if_free());
  // The other two places stay taken. The third caller holds nothing, while the greedy one still
  // holds a place, so he comes last although he was spawned first.
  EXPECT_EQ(order_of({"greedy", "greedy", "third"}, places, first), "third greedy greedy ");
}

TEST(Places, CallersTakeTurnsAtAnOnlyPlace) {
  runtime::Places places(1);
  runtime::task_values().caller = "greedy";
  auto first = places.take_if_free();
  runtime::task_values().caller.clear();
  // Nobody holds anything once the only place is back, so the counts are equal. What decides is
  // that give_back() moves the caller who just had it to the end of the queue.
  EXPECT_EQ(order_of({"greedy", "greedy", "other"}, places, first), "other greedy greedy ");
}
