/*
 * Drives pass() directly with fake pick and process functions, so nothing sleeps: the returned
 * waits and the recorded picks are the results. The last test covers the logger that the loop uses
 * when idle.
 */
#include "lib/jobs_common/job_loop.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using Jobs = Result<std::vector<int>>;

static JobLoop make_loop(uint64_t every_nth, bool empty_pick_resets_back_off) {
  // The 7 ms differ from any back-off, so a wait of 7 shows that no failure was counted.
  return {
      {.job_batch_wait = 7ms, .no_op_logger_interval = 1h, .low_priority_starvation_prevention_every_nth = every_nth},
      {.empty_pick_resets_back_off = empty_pick_resets_back_off}};
}

TEST(JobLoop, IgnoresPriorityNowAndThen) {
  for (auto [every_nth, expected] : {std::pair{3, "PPP-PP-P"}, {1, "P-------"}, {0, "--------"}}) {
    auto loop = make_loop(every_nth, true);
    std::string picks;
    auto pick = [&](bool by_priority) -> Jobs {
      picks += by_priority ? 'P' : '-';
      // The length has already grown, so odd picks succeed with an empty list and even ones fail.
      return picks.size() % 2 ? Jobs() : fail("a failed pick counts too");
    };
    for (int i = 0; i < 8; ++i) loop.pass(pick, [](auto&) { return Result<void>(); });
    EXPECT_EQ(picks, expected);
  }
}

TEST(JobLoop, WaitsLongerAfterEachFailure) {
  // Each letter is a pick that fails (p), a pick without jobs (e), a batch that fails (b) or a batch that succeeds (d).
  auto waits = [](std::string_view events, bool empty_pick_resets_back_off) {
    auto loop = make_loop(3, empty_pick_resets_back_off);
    std::vector<int64_t> waited;
    for (char event : events) {
      // The flag becomes the size of the list: one job, or none for 'e'.
      auto pick = [&](bool) { return event == 'p' ? fail("pick") : Jobs(std::vector<int>(event != 'e')); };
      auto process = [&](auto&) { return event == 'b' ? fail("batch") : Result<void>(); };
      waited.push_back(loop.pass(pick, process).count());
    }
    return waited;
  };
  // The first 'e' sets the third failure's successor back to 500. Without that reset the series
  // goes on to 3500, and only 'd' ends it.
  EXPECT_THAT(waits("pbpepdp", true), ElementsAre(500, 1500, 2500, 7, 500, 7, 500));
  EXPECT_THAT(waits("pbpepdp", false), ElementsAre(500, 1500, 2500, 7, 3500, 7, 500));
}

TEST(NoOpLogger, LogsAtFirstAndThenOnlyCounts) {
  NoOpLogger logger(1h);
  testing::internal::CaptureStderr();
  // The first call logs because the last log time starts at the clock's epoch, far more than an
  // hour ago.
  for (size_t count : {1, 2, 3}) EXPECT_EQ(logger.log_message_after_awhile("idle"), count);
  auto log = testing::internal::GetCapturedStderr();
  EXPECT_EQ(std::ranges::count(log, '\n'), 1);
  EXPECT_THAT(log, testing::EndsWith(". 0 operations: idle\n"));
}
