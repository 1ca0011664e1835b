/*
 * Lets seven tasks compete for two turns and counts how many work at the same time.
 */
#include "lib/pool/turns.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"

TEST(Turns, LetOnlySoManyWorkAtOnceAndEverybodyInTheEnd) {
  Turns turns(2);
  std::atomic<int> begun = 0, working = 0, done = 0;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto turn = turns.wait_for_turn();
      ++begun;
      EXPECT_LE(++working, 2);
      // Keeps the turn until a second task has begun, which fails if only one is let in.
      EXPECT_TRUE(eventually([&] { return begun >= 2; }));
      runtime::sleep_for(std::chrono::milliseconds(5));
      --working;
      ++done;
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(done, 7);
}
