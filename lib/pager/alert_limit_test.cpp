/*
 * Checks the limits of AlertLimit, first with chosen times around the end of a minute, then with a
 * flood of alerts.
 */
#include "lib/pager/alert_limit.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(AlertLimit, AllowsOnePerMinuteForEachKindAtEachPlace) {
  AlertLimit limit;
  auto start = runtime::Clock::now();
  const struct {
    runtime::Clock::duration after;
    std::string_view kind, place;
    bool is_allowed;
  } cases[] = {{0s, "SessionPayload", "GET /a", true},   {1s, "SessionPayload", "GET /a", false},
               {1s, "DatabaseError", "GET /a", true},    {1s, "SessionPayload", "GET /b", true},
               {59s, "SessionPayload", "GET /a", false}, {60s, "SessionPayload", "GET /a", true},
               {119s, "SessionPayload", "GET /a", false}};
  for (const auto& [after, kind, place, is_allowed] : cases)
    EXPECT_EQ(limit.allows(kind, place, start + after), is_allowed) << kind << " " << place << " " << after.count();
}

TEST(AlertLimit, StillAllowsOtherAlertsWhenManyAreProvoked) {
  AlertLimit limit;
  int allowed = 0;
  for (int route = 0; route < 500; ++route) {
    allowed += limit.allows("SessionPayload", std::to_string(route));
    allowed += limit.allows("Kind" + std::to_string(route), "GET /names/what/fails");
  }
  // Within one minute, 20 places of SessionPayload and 5 kinds at the shared place are allowed, 25
  // in all.
  EXPECT_LT(allowed, 30);
  EXPECT_TRUE(limit.allows("DatabaseError", "POST /orders"));
}
