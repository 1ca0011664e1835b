#include "lib/jobs_common/stop_flag.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

using namespace std::chrono_literals;

TEST(StopFlag, ASignalEndsThisPauseAndAllLaterOnes) {
  StopFlag flag;
  set_on_stop_signals(flag);
  auto start = runtime::Clock::now();
  flag.pause(20ms);
  EXPECT_GE(runtime::Clock::now() - start, 20ms);
  EXPECT_FALSE(flag.is_set());

  std::thread elsewhere([] {
    std::this_thread::sleep_for(20ms);
    raise(SIGTERM);
  });
  std::thread other([copy = flag] { copy.wait(); });
  flag.pause(1h);
  flag.pause(1h);
  EXPECT_TRUE(flag.is_set());
  EXPECT_EQ(received_stop_signal(), "SIGTERM");
  elsewhere.join();
  other.join();
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, SIG_DFL);
}
