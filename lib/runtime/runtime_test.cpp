/*
 * Checks waiting for descriptors, parking, task values, offloading and the release of stack
 * memory. Bodies given to on_loop_and_thread() use only calls that work both in a task and on a
 * plain thread. The other tests need a Loop of their own: they spawn their tasks, call stop(), and
 * then run(), which returns when the last task has ended.
 */
#include "lib/runtime/runtime.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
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
    // Nothing has been sent, so only the deadline can end this wait. With sanitizers, waits return
    // early after 100 ms, but this one is shorter, so false still means that the time has passed.
    EXPECT_FALSE(runtime::wait_for(pair[0], runtime::Event::Readable, runtime::after(20ms)));
    EXPECT_GE(runtime::Clock::now() - start, 20ms);
    // The descriptor is copied, because the write may wake the waiting body and let it end before
    // this task closes its side.
    runtime::spawn([other = pair[1]] {
      runtime::sleep_for(5ms);
      EXPECT_EQ(write(other, "x", 1), 1);
      close(other);
    });
    EXPECT_TRUE(runtime::wait_for(pair[0], runtime::Event::Readable, runtime::after(5s)));
    close(pair[0]);
  });
}

// The end of the peer's data makes a socket readable, but must not be taken for room to write.
TEST(Runtime, APeerThatSendsNoMoreMayStillRead) {
  using enum runtime::Event;
  on_loop_and_thread([] {
    int pair[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, pair), 0);
    // A Watch is edge-triggered, so the loop below writes until the buffer is full before anything
    // waits for Writable.
    runtime::Watch watch(pair[0]);
    while (write(pair[0], "x", 1) == 1) continue;
    // From here on, a read from the first socket gives the end of the data. Its send buffer stays
    // full, because the peer hasn't read anything.
    shutdown(pair[1], SHUT_WR);
    EXPECT_TRUE(watch.wait_for(Readable, runtime::after(5s)));
    EXPECT_FALSE(watch.wait_for(Writable, runtime::after(20ms)));
    // Now the connection has failed, which ends a wait for any event: the next write returns the
    // error.
    close(pair[1]);
    EXPECT_TRUE(watch.wait_for(Writable, runtime::after(5s)));
    close(pair[0]);
  });
}

// A descriptor's number can be reused while the file it stood for is still open elsewhere. Runs
// once with a Watch and once with plain wait_for().
TEST(Runtime, LateEventsOfAClosedFileDoNotCountForTheNextFileWithItsNumber) {
  for (bool is_watched : {true, false}) {
    runtime::Loop loop;
    loop.spawn([&] {
      int first[2], second[2];
      ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, first), 0);
      ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, second), 0);
      auto wakes_within = [&](runtime::Clock::duration limit) {
        auto deadline = runtime::after(limit);
        if (is_watched) return runtime::Watch(first[0]).wait_for(runtime::Event::Readable, deadline);
        return runtime::wait_for(first[0], runtime::Event::Readable, deadline);
      };
      // Lets the next wait return true although nothing was sent, so the loop has already dealt
      // with this number when its file changes.
      loop.interrupt_waits();
      EXPECT_TRUE(wakes_within(5s));
      // Keeps the first file open after dup2() has given its number to the second one, so that
      // events can still occur on it.
      int copy = dup(first[0]);  // like the one of a child process that hasn't called exec yet
      dup2(second[0], first[0]);
      // Hangs up on the first file, which only the copy still refers to. The peer of the second
      // file is open and silent, so the wait below must time out.
      close(first[1]);
      EXPECT_FALSE(wakes_within(20ms)) << is_watched;
      for (int descriptor : {first[0], second[0], second[1], copy}) close(descriptor);
    });
    loop.stop();
    loop.run();
  }
}

TEST(Runtime, ParkedTasksAreWokenFromOtherThreadsOnce) {
  on_loop_and_thread([] {
    runtime::Parker parker;
    // The wake-up is remembered, so the first park() returns at once. That uses it up, and the
    // second one runs into its deadline.
    parker.unpark();
    EXPECT_TRUE(parker.park());
    EXPECT_FALSE(parker.park(runtime::after(10ms)));
    std::thread other([&] {
      std::this_thread::sleep_for(10ms);
      parker.unpark();
    });
    EXPECT_TRUE(parker.park(runtime::after(5s)));
    other.join();
  });
}

TEST(Runtime, ValuesAndExceptionsStayWithTheirTask) {
  on_loop_and_thread([] {
    runtime::task_values().trace_id = "mine";
    std::atomic<int> left = 20;
    runtime::Parker done;
    // Each task starts with a copy of the trace ID and then sets its own, which must reach neither
    // its siblings nor the body.
    for (int i = 0; i < 20; ++i)
      runtime::spawn([&left, &done, i] {
        EXPECT_EQ(runtime::task_values().trace_id, "mine");
        runtime::task_values().trace_id = std::to_string(i);
        try {
          throw i;
        } catch (int) {
          runtime::sleep_for(std::chrono::milliseconds(i % 3));  // meanwhile, the other tasks throw and catch
          EXPECT_EQ(runtime::offload([] { return runtime::task_values().trace_id; }), std::to_string(i));
          try {
            // Rethrows whatever the C++ runtime regards as the current exception. On a loop all
            // tasks share a thread, so this gives the wrong number unless that state is switched
            // along with the tasks.
            throw;
          } catch (int caught) { EXPECT_EQ(caught, i); }
        }
        if (--left == 0) done.unpark();
      });
    EXPECT_TRUE(done.park(runtime::after(10s)));
    EXPECT_EQ(runtime::task_values().trace_id, "mine");
    EXPECT_THROW(runtime::offload([] { throw std::runtime_error("x"); }), std::runtime_error);
  });
}

// With 8 cores, there are 8 shared permits for short work, far fewer than the 300 tasks of one
// user. Their work ends only when all three other callers have had their turn, so if he could take
// every permit, everything would stand still until the deadline.
TEST(Runtime, ShortWorkOfAUserDoesNotBlockOtherCallers) {
  std::atomic<int> others_left = 3;
  std::atomic<bool> others_waited = false;
  // Shared by all the work, so a failure takes about 10 seconds in total and not for each piece.
  auto deadline = runtime::after(10s);
  runtime::Loop loop;
  for (int i = 0; i < 300; ++i)
    loop.spawn([&] {
      runtime::task_values().caller = {"office", "ann"};
      runtime::offload([&] {
        while (others_left > 0 && runtime::Clock::now() < deadline) std::this_thread::sleep_for(1ms);
        if (others_left > 0) others_waited = true;
      });
    });
  // A colleague at the same address, an anonymous caller from another address, and our own work.
  for (const auto& other : {runtime::Caller{"office", "ben"}, runtime::Caller{"home"}, runtime::Caller{}})
    loop.spawn([&, other] {
      runtime::task_values().caller = other;
      runtime::offload([&] { --others_left; });
    });
  loop.stop();
  loop.run();
  EXPECT_FALSE(others_waited);
}

#ifndef __SANITIZE_ADDRESS__
TEST(Runtime, UnusedStackMemoryIsReleased) {
  runtime::Loop loop;
  loop.spawn([] {
    // Pages have up to 64 KiB, so the checked memory consists of whole pages on every system. It is so deep in the
    // stack that the calls below don't use it again.
    constexpr size_t checked = 64 * 1024;
    const size_t page = getpagesize();
    void* deepest = nullptr;
    [&] {
      volatile char used[3 * checked];
      // One write per page is enough to make it resident. The array is volatile so that the writes
      // aren't optimized away.
      for (size_t i = 0; i < sizeof used; i += page) used[i] = 1;
      // The stack grows downwards, so the start of the array is its deepest part. It is rounded up
      // to a whole page: with pages of 4096 bytes, 0x1234 becomes 0x2000.
      deepest = reinterpret_cast<void*>((reinterpret_cast<uintptr_t>(used) + page - 1) & ~(page - 1));
    }();
    auto resident_pages = [&] {
      std::vector<unsigned char> resident(checked / page);
      EXPECT_EQ(mincore(deepest, checked, resident.data()), 0);
      return std::count(resident.begin(), resident.end(), 1);
    };
    // With pages of 4 KiB, these are 16 pages.
    EXPECT_EQ(resident_pages(), checked / page);
    runtime::release_unused_stack();
    EXPECT_EQ(resident_pages(), 0);
  });
  loop.stop();
  loop.run();
}
#endif
