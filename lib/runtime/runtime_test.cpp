#include "lib/runtime/runtime.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "tests/testing/support.h"

using namespace std::chrono_literals;

TEST(Runtime, WaitsForADescriptorOrADeadline) {
  on_loop_and_thread([] {
    int pair[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, pair), 0);
    EXPECT_TRUE(runtime::wait_for(pair[0], runtime::Event::Writable));
    auto start = runtime::Clock::now();
    EXPECT_FALSE(runtime::wait_for(pair[0], runtime::Event::Readable, runtime::after(20ms)));
    EXPECT_GE(runtime::Clock::now() - start, 20ms);
    runtime::spawn([other = pair[1]] {
      runtime::sleep_for(5ms);
      EXPECT_EQ(write(other, "x", 1), 1);
      close(other);
    });
    EXPECT_TRUE(runtime::wait_for(pair[0], runtime::Event::Readable, runtime::after(5s)));
    close(pair[0]);
  });
}

TEST(Runtime, ParkedTasksAreWokenFromOtherThreadsOnce) {
  on_loop_and_thread([] {
    runtime::Parker parker;
    parker.unpark();
    EXPECT_TRUE(parker.park());
    EXPECT_FALSE(parker.park(runtime::after(10ms)));
    std::thread other([&] { std::this_thread::sleep_for(10ms); parker.unpark(); });
    EXPECT_TRUE(parker.park(runtime::after(5s)));
    other.join();
  });
}

TEST(Runtime, ValuesAndExceptionsStayWithTheirTask) {
  on_loop_and_thread([] {
    runtime::task_values().trace_id = "mine";
    std::atomic<int> left = 20;
    runtime::Parker done;
    for (int i = 0; i < 20; ++i)
      runtime::spawn([&left, &done, i] {
        EXPECT_EQ(runtime::task_values().trace_id, "mine");
        runtime::task_values().trace_id = std::to_string(i);
        try {
          throw i;
        } catch (int) {
          runtime::sleep_for(std::chrono::milliseconds(i % 3));  // others throw and catch meanwhile
          EXPECT_EQ(runtime::offload([] { return runtime::task_values().trace_id; }), std::to_string(i));
          try {
            throw;
          } catch (int caught) {
            EXPECT_EQ(caught, i);
          }
        }
        if (--left == 0) done.unpark();
      });
    EXPECT_TRUE(done.park(runtime::after(10s)));
    EXPECT_EQ(runtime::task_values().trace_id, "mine");
    EXPECT_THROW(runtime::offload([] { throw std::runtime_error("x"); }), std::runtime_error);
  });
}
