#include "lib/multi_benchmarking_timer/multi_benchmarking_timer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

TEST(MultiBenchmarkingTimer, WritesAHeaderForEachSection) {
  MultiBenchmarkingTimer timer;
  EXPECT_EQ(timer.time_section(" Session \t Checker (é) 2-b", [] { return 7; }), 7);
  timer.time_section("sleep", [] { std::this_thread::sleep_for(std::chrono::milliseconds(2)); });
  auto headers = timer.section_timings_as_headers();
  ASSERT_EQ(headers.size(), 2);
  EXPECT_EQ(headers[0].name, "x-timing-session-checker--2-b");
  EXPECT_EQ(headers[1].name, "x-timing-sleep");
  EXPECT_THAT(headers[1].value, testing::MatchesRegex("[0-9]+\\.[0-9]+ms"));
  EXPECT_GE(std::stod(headers[1].value), 2);
}
