#include "lib/runtime/client.h"

#include <gtest/gtest.h>

#include "tests/testing/eventually.h"

TEST(Places, LetOnlySoManyWorkAtOnceAndEverybodyInTheEnd) {
  runtime::Places places({.for_all = 2});
  std::atomic<int> begun = 0, working = 0, done = 0;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (int i = 0; i < 7; ++i)
    loop.spawn([&] {
      auto place = places.take();
      EXPECT_TRUE(place);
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

using runtime::Caller;
using Held = std::vector<std::optional<runtime::Places::Place>>;

static Held take_for(const std::vector<Caller>& callers, runtime::Places& places) {
  Held held;
  for (const auto& caller : callers) {
    runtime::task_values().caller = caller;
    held.push_back(places.take_if_free());
  }
  runtime::task_values() = {};
  return held;
}

TEST(Places, NeitherAnAddressNorAUserThereCanTakeAll) {
  const Caller ann{"office", "ann"}, ben{"office", "ben"}, cid{"office", "cid"}, nobody{"office"}, other{"home"},
      third{"farm"}, ours;
  const struct {
    size_t number;
    std::vector<Caller> holders;
    Caller next;
    bool may_have_one;
  } cases[] = {
      {3, {ann}, ann, true},         {3, {ann, ann}, ann, false},
      {3, {ann, ann}, ben, true},    {3, {ann, ann, ben}, cid, false},
      {2, {ann}, nobody, true},      {2, {ann, ben}, cid, false},
      {2, {ann, ben}, other, true},  {2, {ann, ben}, ours, true},
      {2, {ann, other}, ben, false}, {2, {ann, ben, other}, third, false},
      {2, {ours}, ours, true},       {2, {ours, ours}, ours, false},
      {1, {ann}, other, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} places, {} taken, {} {}", c.number, c.holders.size(), c.next.address, c.next.user));
    runtime::Places places({.for_all = c.number});
    auto held = take_for(c.holders, places);
    EXPECT_TRUE(std::ranges::all_of(held, [](const auto& place) { return place.has_value(); }));
    EXPECT_EQ(take_for({c.next}, places)[0].has_value(), c.may_have_one);
  }
}

// Lets callers queue while there is no place, and gives one back. Tells in which order they had theirs.
static std::string order_of(const std::vector<Caller>& callers, runtime::Places& places,
                            std::optional<runtime::Places::Place>& given_back) {
  std::string order;
  std::mutex mutex;  // under the sanitizers each task is a thread
  runtime::Loop loop;
  for (const auto& caller : callers)
    loop.spawn([&] {
      runtime::task_values().caller = caller;
      auto place = places.take();
      std::lock_guard lock(mutex);
      order += caller.address + caller.user + " ";
    });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(100));
    given_back.reset();
  });
  loop.stop();
  loop.run();
  return order;
}

TEST(Places, WhoHasLeftGetsNoTurnAndDoesNotWait) {
  struct : runtime::Client {
    bool has_left() override { return is_gone; }
    std::atomic<bool> is_gone = false;
  } leaving, staying;
  runtime::Places places({.for_all = 1});
  auto held = take_for({{"a", "1"}}, places);
  std::atomic<bool> has_ended = false, has_come = false;
  runtime::Loop loop;
  loop.spawn([&] {
    runtime::task_ties().client = &leaving;
    EXPECT_FALSE(places.take());
    EXPECT_FALSE(runtime::check_client_had_his_turns());
    has_ended = true;
    held.clear();
    EXPECT_FALSE(places.take()) << "also where one is free";
  });
  loop.spawn([&] {
    runtime::task_ties().client = &staying;
    staying.news.unpark();
    EXPECT_TRUE(places.take());
    has_come = true;
    EXPECT_TRUE(runtime::check_client_had_his_turns());
  });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(has_ended || has_come);
    leaving.is_gone = true;
    leaving.news.unpark();
  });
  loop.stop();
  loop.run();
  EXPECT_TRUE(has_ended && has_come);
}

TEST(Places, WhatIsKeptFromOthersIsForUsWhoeverComesNext) {
  runtime::Places places({.for_all = 3, .beside = 1, .for_us = 4});
  auto held = take_for({{"a", "1"}, {}, {}, {}}, places);
  runtime::Loop loop;
  loop.spawn([&] {
    runtime::task_values().caller = {"a", "1"};
    EXPECT_TRUE(places.take());
  });
  loop.spawn([&] {
    EXPECT_TRUE(places.borrow(runtime::after(std::chrono::seconds(5))));
    held.clear();
  });
  loop.spawn([&] {
    runtime::sleep_for(std::chrono::milliseconds(50));
    held[3].reset();
  });
  loop.stop();
  loop.run();
}

TEST(Places, WhoHoldsTheFewestComesNext) {
  runtime::Places places({.for_all = 4});
  auto held = take_for({{"a", "1"}, {"a", "1"}, {"a", "2"}, {"b", "1"}}, places);
  EXPECT_EQ(order_of({{"a", "1"}, {"a", "3"}, {"b", "1"}}, places, held[3]), "b1 a3 a1 ");
}

TEST(Places, AddressesTakeTurnsAtAnOnlyPlaceAndSoDoTheUsersOfEach) {
  runtime::Places places({.for_all = 1});
  auto held = take_for({{"a", "1"}}, places);
  EXPECT_EQ(order_of({{"a", "1"}, {"a", "1"}, {"a", "2"}, {"b", "1"}, {"b", "1"}}, places, held[0]), "b1 a2 b1 a1 a1 ");
}
