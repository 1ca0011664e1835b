#include "lib/decoders/decoders.h"

#include <gtest/gtest.h>

#include "lib/runtime/runtime.h"

using namespace std::chrono_literals;
using decoders::Kind;

// A program that never ends by itself.
static const process::Command busy{.arguments = {"sh", "-c", "while :; do :; done"}};

TEST(Decoders, EndWhatExceedsItsBounds) {
  EXPECT_EQ(decoders::run(Kind::Look, busy, {1 << 30, 100ms})->status(), "signal: 9 (SIGKILL)");
  process::Command greedy{.arguments = {"sh", "-c", "x=$(seq 3000000); sleep 60"}};
  EXPECT_EQ(decoders::run(Kind::Look, greedy, {16 << 20, 60s})->status(), "signal: 9 (SIGKILL)");
  EXPECT_EQ(decoders::run(Kind::Look, {.arguments = {"printf", "x"}}, {16 << 20, 60s})->output, "x");
}

TEST(Decoders, QuickWorkDoesNotWaitForSlowWork) {
  runtime::Loop loop;
  std::atomic<int> slow_left = 12;
  for (int i = 0; i < 12; ++i)
    loop.spawn([&, i] {
      runtime::task_values().caller = std::to_string(i);
      EXPECT_FALSE(decoders::run(Kind::Look, busy, {1 << 30, 1500ms})->is_success());
      --slow_left;
    });
  loop.spawn([&] {
    runtime::sleep_for(100ms);
    EXPECT_TRUE(decoders::run(Kind::Look, {.arguments = {"true"}}, {1 << 30, 3s})->is_success());
    EXPECT_GE(slow_left, 6);
  });
  loop.stop();
  loop.run();
  EXPECT_EQ(slow_left, 0);
}
