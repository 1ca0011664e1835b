#include "lib/runtime/places.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"

using namespace std::string_literals;

TEST(Places, LetOnlySoManyWorkAtOnceAndEverybodyInTheEnd) {
  runtime::Places places(2);
  std::atomic<int> begun = 0, working = 0, done = 0;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto place = places.take();
      ++begun;
      EXPECT_LE(++working, 2);
      EXPECT_TRUE(eventually([&] { return begun >= 2; }));
      runtime::sleep_for(std::chrono::milliseconds(5));
      --working;
      ++done;
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(done, 7);
}

TEST(Places, OneCallerLeavesRoomForOthersWhoComeNext) {
  runtime::Places places(3);
  std::string order;
  auto& caller = runtime::task_values().caller;
  caller = "greedy";
  std::optional first = places.take_if_free(), second = places.take_if_free();
  EXPECT_TRUE(first && second);
  EXPECT_FALSE(places.take_if_free());
  caller = "other";
  auto of_other = places.take_if_free();
  EXPECT_TRUE(of_other);
  caller.clear();
  EXPECT_FALSE(places.take_if_free());

  runtime::Loop loop;
  std::mutex mutex;  // under the sanitizers each task is a thread
  auto queue = [&](std::string name) {
    loop.spawn([&, name] {
      runtime::task_values().caller = name;
      auto place = places.take();
      std::lock_guard lock(mutex);
      order += name + " ";
    });
  };
  for (auto name : {"greedy", "greedy", "third"}) queue(name);
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(100));
    first.reset();
  });
  loop.stop();
  loop.run();
  EXPECT_EQ(order, "third greedy greedy ");
}

TEST(Places, CallersTakeTurnsAtAnOnlyPlace) {
  runtime::Places places(1);
  runtime::task_values().caller = "greedy";
  std::optional first = places.take_if_free();
  runtime::task_values().caller.clear();
  std::string order;
  std::mutex mutex;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (auto [name, delay] : {std::pair("greedy", 0), std::pair("greedy", 0), std::pair("other", 50)})
    loop.spawn([&, name, delay] {
      runtime::task_values().caller = name;
      runtime::sleep_for(std::chrono::milliseconds(delay));
      auto place = places.take();
      std::lock_guard lock(mutex);
      order += name + " "s;
    });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(100));
    first.reset();
  });
  loop.stop();
  loop.run();
  EXPECT_EQ(order, "other greedy greedy ");
}
