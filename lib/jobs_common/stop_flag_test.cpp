/*
 * Checks with a real signal that a set flag wakes threads already waiting and lets later waits
 * return at once.
 */
#include "lib/jobs_common/stop_flag.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include "tests/testing/eventually.h"

using namespace std::chrono_literals;

TEST(StopFlag, ASignalEndsThisPauseAndAllLaterOnes) {
  StopFlag flag;
  set_on_stop_signals(flag);
  auto start = runtime::Clock::now();
  flag.pause(20ms);
  EXPECT_GE(runtime::Clock::now() - start, 20ms);
  EXPECT_FALSE(flag.is_set());

  // Shared with the detached threads, which may outlive this function if the test fails.
  auto ended = std::make_shared<std::atomic<int>>(0);
  for (int thread = 0; thread < 2; ++thread)
    std::thread([flag, ended] {
      flag.pause(1h);
      flag.pause(1h);
      flag.wait();
      ++*ended;
    }).detach();  // because it would never end if the signal didn't wake it
  std::this_thread::sleep_for(20ms);
  raise(SIGTERM);
  EXPECT_TRUE(eventually([&] { return *ended == 2; }));
  EXPECT_TRUE(flag.is_set());
  EXPECT_EQ(received_stop_signal(), "SIGTERM");
  // Restores the default actions, so that these signals can end the test process again.
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, SIG_DFL);
}
