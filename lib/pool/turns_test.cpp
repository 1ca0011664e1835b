#include "lib/pool/turns.h"

#include <gtest/gtest.h>

#include "lib/runtime/sharing.h"

TEST(Turns, LetOnlySoManyWorkAtOnceAndEverybodyInTheEnd) {
  Turns turns(2);
  int working = 0, most_working = 0, done = 0;
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto turn = turns.wait_for_turn();
      most_working = std::max(most_working, ++working);
      runtime::yield();
      --working;
      ++done;
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(most_working, 2);
  EXPECT_EQ(done, 7);
}
