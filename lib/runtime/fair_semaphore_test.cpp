/*
 * Checks the semaphore's limits, its order of service and how it treats disconnected clients. To
 * fix who has to wait, a test takes the permits on its own thread with acquire_for() and then
 * queues tasks on a Loop behind them; a later release or disconnect sets things going.
 * Loop::stop() may come before run(), because the loop still finishes the tasks spawned earlier.
 */
#include "lib/runtime/client.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"

TEST(FairSemaphore, LimitsHowManyTasksWorkAtOnceAndServesAllOfThem) {
  runtime::FairSemaphore semaphore({.shared = 2});
  std::atomic<int> begun = 0, working = 0, done = 0;  // atomic because with sanitizers, each task is a thread
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto permit = semaphore.acquire();
      EXPECT_TRUE(permit);
      ++begun;
      EXPECT_LE(++working, 2);
      // Keeps the first task at work until a second has begun, so both permits are really in use
      // together.
      EXPECT_TRUE(eventually([&] { return begun >= 2; }));
      runtime::sleep_for(std::chrono::milliseconds(5));
      --working;
      ++done;
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(done, 7);
}

using runtime::Caller;
using Held = std::vector<std::optional<runtime::FairSemaphore::Permit>>;

static Held acquire_for(const std::vector<Caller>& callers, runtime::FairSemaphore& semaphore) {
  Held held;
  for (const auto& caller : callers) {
    runtime::task_values().caller = caller;
    held.push_back(semaphore.try_acquire());
  }
  // Spawned tasks inherit these values, so the last caller must not linger.
  runtime::task_values() = {};
  return held;
}

TEST(FairSemaphore, NoAddressOrUserCanTakeAllPermits) {
  const Caller ann{"office", "ann"}, ben{"office", "ben"}, cid{"office", "cid"}, anonymous{"office"}, other{"home"},
      third{"farm"}, ours;
  // With 2 places held by ann and ben, the shared permits are gone, but home holds none and gets
  // the reserved one. With ann and other as holders, ben is refused, since office already has a
  // permit. A single place comes without a reserve, because shared > 1 is false.
  const struct {
    size_t number;
    std::vector<Caller> holders;
    Caller next;
    bool may_acquire;
  } cases[] = {
      {3, {ann}, ann, true},         {3, {ann, ann}, ann, false},
      {3, {ann, ann}, ben, true},    {3, {ann, ann, ben}, cid, false},
      {2, {ann}, anonymous, true},   {2, {ann, ben}, cid, false},
      {2, {ann, ben}, other, true},  {2, {ann, ben}, ours, true},
      {2, {ann, other}, ben, false}, {2, {ann, ben, other}, third, false},
      {2, {ours}, ours, true},       {2, {ours, ours}, ours, false},
      {1, {ann}, other, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} places, {} taken, {} {}", c.number, c.holders.size(), c.next.address, c.next.user));
    runtime::FairSemaphore semaphore({.shared = c.number});
    auto held = acquire_for(c.holders, semaphore);
    EXPECT_TRUE(std::ranges::all_of(held, [](const auto& permit) { return permit.has_value(); }));
    EXPECT_EQ(acquire_for({c.next}, semaphore)[0].has_value(), c.may_acquire);
  }
}

// Lets the callers wait until `released` is released. Returns the order in which they get their permits.
static std::string order_of(const std::vector<Caller>& callers, runtime::FairSemaphore& semaphore,
                            std::optional<runtime::FairSemaphore::Permit>& released) {
  std::string order;
  std::mutex mutex;  // with sanitizers, each task is a thread
  runtime::Loop loop;
  for (const auto& caller : callers)
    loop.spawn([&] {
      runtime::task_values().caller = caller;
      auto permit = semaphore.acquire();
      // The permit is held until after this note, so with one free permit, the next caller can't
      // get ahead of it.
      std::lock_guard lock(mutex);
      order += caller.address + caller.user + " ";
    });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(100));
    released.reset();
  });
  loop.stop();
  loop.run();
  return order;
}

TEST(FairSemaphore, ADisconnectedClientStopsWaitingAndGetsNoPermit) {
  struct : runtime::Client {
    bool has_disconnected() override { return is_disconnected; }
    std::atomic<bool> is_disconnected = false;
  } disconnecting, connected;
  runtime::FairSemaphore semaphore({.shared = 1});
  auto held = acquire_for({{"a", "1"}}, semaphore);
  std::atomic<bool> has_ended = false, has_permit = false;
  runtime::Loop loop;
  loop.spawn([&] {
    runtime::client_context().client = &disconnecting;
    EXPECT_FALSE(semaphore.acquire());
    EXPECT_FALSE(runtime::check_no_work_was_skipped());
    has_ended = true;
    // Frees the only permit for the connected task, which is still waiting.
    held.clear();
    EXPECT_FALSE(semaphore.acquire()) << "even if a permit is free";
  });
  loop.spawn([&] {
    runtime::client_context().client = &connected;
    // A wake-up without a disconnect: the waiter must park again instead of giving up.
    connected.status_changed.unpark();
    EXPECT_TRUE(semaphore.acquire());
    has_permit = true;
    EXPECT_TRUE(runtime::check_no_work_was_skipped());
  });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(has_ended || has_permit);
    disconnecting.is_disconnected = true;
    disconnecting.status_changed.unpark();
  });
  loop.stop();
  loop.run();
  EXPECT_TRUE(has_ended && has_permit);
}

TEST(FairSemaphore, OwnWorkCanTakeAPermitThatTheNextInLineMayNotHave) {
  runtime::FairSemaphore semaphore({.shared = 3, .reserved_for_new_addresses = 1, .for_own_work = 4});
  // All 4 permits are taken. Once one of ours is back, 3 are, which is too many for a1 (3 < 3
  // fails) but not for our own work (3 < 4). If a1 blocked the line, acquire_resource() would time
  // out.
  auto held = acquire_for({{"a", "1"}, {}, {}, {}}, semaphore);
  runtime::Loop loop;
  loop.spawn([&] {
    runtime::task_values().caller = {"a", "1"};
    EXPECT_TRUE(semaphore.acquire());
  });
  loop.spawn([&] {
    EXPECT_TRUE(semaphore.acquire_resource(runtime::after(std::chrono::seconds(5))));
    held.clear();
  });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(50));
    held[3].reset();
  });
  loop.stop();
  loop.run();
}

TEST(FairSemaphore, TheHolderOfTheFewestPermitsIsNext) {
  runtime::FairSemaphore semaphore({.shared = 4});
  // After the release, b holds none and a holds 3, so b1 is first. Within a, user 3 holds none and
  // goes before user 1, who holds 2.
  auto held = acquire_for({{"a", "1"}, {"a", "1"}, {"a", "2"}, {"b", "1"}}, semaphore);
  EXPECT_EQ(order_of({{"a", "1"}, {"a", "3"}, {"b", "1"}}, semaphore, held[3]), "b1 a3 a1 ");
}

TEST(FairSemaphore, AddressesAndTheirUsersTakeTurnsAtASinglePermit) {
  runtime::FairSemaphore semaphore({.shared = 1});
  // Each release renews the rank of the address and the user, which puts them behind their equals.
  // So b1 precedes a, a2 precedes the a1 that has just released, and the addresses alternate until
  // b has no one left.
  auto held = acquire_for({{"a", "1"}}, semaphore);
  EXPECT_EQ(order_of({{"a", "1"}, {"a", "1"}, {"a", "2"}, {"b", "1"}, {"b", "1"}}, semaphore, held[0]),
            "b1 a2 b1 a1 a1 ");
}
