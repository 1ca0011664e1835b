/*
 * Checks the retry delays, the order in which a page is processed and the order of further
 * attempts. The actions are lambdas that note the ids they are given and return a chosen outcome,
 * so no media is needed. Where an order is expected, one thread does the work, which makes the
 * result predictable and lets the lambdas write to a plain vector.
 */
#include "service/job/thumbnail_sweep_job/job/process_page.h"

#include <gmock/gmock.h>

#include "service/job/thumbnail_sweep_job/job/further_attempts.h"
#include "tests/testing/eventually.h"

using namespace std::chrono_literals;
using runtime::never;

static std::vector<FoundVideo> page_of(std::vector<int64_t> ids) {
  std::vector<FoundVideo> page;
  for (auto id : ids) page.push_back({{.id = id}, {}, {}});
  return page;
}

TEST(RetryBackoff, DoublesTheDelayUpToItsCeilingAndStartsOverAfterASuccess) {
  RetryBackoff backoff({10, 30s, 30min});
  auto now = runtime::Clock::now();
  for (auto delay : {30s, 60s, 120s, 240s, 480s, 960s}) EXPECT_EQ(backoff.record_failure(1, now).delay, delay);
  // The seventh delay would be 30 s * 2^6 = 1920 s, which is above the ceiling of 1800 s.
  for (uint32_t attempt = 7; attempt < 100; ++attempt) {
    auto retry = backoff.record_failure(1, now);
    EXPECT_EQ(retry.delay, 30min);
    EXPECT_EQ(retry.failed_attempts, attempt);
  }
  EXPECT_FALSE(backoff.is_due(1, now + 30min - 1ns));
  EXPECT_TRUE(backoff.is_due(1, now + 30min));
  backoff.record_success(1);
  EXPECT_EQ(backoff.record_failure(1, now).delay, 30s);
}

TEST(RetryBackoff, ForgetsTheFileThatFailedLongestAgoWhenItIsFull) {
  RetryBackoff backoff({2, 30s, 30min});
  auto now = runtime::Clock::now();
  // File 1 fails at seconds 1 and 3 and file 2 at second 2, so the last attempt at file 2 is the
  // oldest, although file 1 was added first.
  for (int64_t id : {1, 2, 1}) backoff.record_failure(id, now += 1s);
  EXPECT_FALSE(backoff.is_new(2));
  backoff.record_failure(3, now + 1s);
  EXPECT_FALSE(backoff.is_new(1));
  EXPECT_TRUE(backoff.is_new(2));
}

TEST(ProcessPage, ProcessesOnlyNewFiles) {
  RetryBackoff backoff({10, 1h, 1h});
  // Both are due again, since their delay of an hour has passed, but they aren't new. File 6 is
  // neither.
  for (int64_t id : {9, 7}) backoff.record_failure(id, runtime::Clock::now() - 1h);
  backoff.record_failure(6, runtime::Clock::now());
  std::vector<int64_t> taken;
  ItemAction action = [&](auto& video, Attempt attempt) -> std::optional<Result<Previews>> {
    EXPECT_EQ(attempt, Attempt::First);
    taken.push_back(video.file.id);
    if (video.file.id == 5) return std::nullopt;
    if (video.file.id == 8) return fail("damaged");
    return Previews::Made;
  };
  auto page = page_of({10, 9, 8, 7, 6, 5});
  // The deadline has already passed, so nothing is started and the page remains incomplete.
  EXPECT_FALSE(process_page(page, 1, runtime::Clock::now(), backoff, action).is_complete);
  auto outcome = process_page(page, 1, never, backoff, action);
  EXPECT_THAT(taken, testing::ElementsAre(10, 8, 5));
  EXPECT_EQ(outcome.made, 1u);
  EXPECT_TRUE(outcome.is_complete);
  EXPECT_FALSE(backoff.is_new(8));
  EXPECT_TRUE(backoff.is_new(5));
}

TEST(ProcessPage, ProcessesClientsWithSlowVideosLast) {
  RetryBackoff backoff({10, 1h, 1h});
  auto page = page_of({6, 5, 4, 3, 2, 1});
  for (auto& video : page) video.client = video.file.id > 2 ? "greedy" : "other";
  std::vector<int64_t> taken;
  auto outcome = process_page(page, 1, never, backoff, [&](auto& video, Attempt) {
    taken.push_back(video.file.id);
    return video.client == "greedy" ? Previews::TakeLong : Previews::Made;
  });
  // Video 6 reveals that its client is slow, so 2 and 1 overtake the remaining videos of that
  // client.
  EXPECT_THAT(taken, testing::ElementsAre(6, 2, 1, 5, 4, 3));
  EXPECT_EQ(outcome.made, 2u);
}

TEST(FurtherAttempts, StartWithDueVideosThatFailedLeast) {
  RetryBackoff backoff({10, 1h, 1h});
  auto an_hour_ago = runtime::Clock::now() - 1h;
  // File 9 fails twice. Its second delay would be two hours, but the ceiling of one hour makes it
  // due as well.
  for (int64_t id : {9, 9, 8, 7, 5}) backoff.record_failure(id, an_hour_ago);
  backoff.record_failure(6, runtime::Clock::now());
  EXPECT_EQ(process_page(page_of({4}), 1, never, backoff, [](auto&, Attempt) { return Previews::TakeLong; }).made, 0u);

  std::vector<int64_t> taken;
  std::atomic<size_t> made = 0;
  FurtherAttempts attempts(1, backoff, [&](auto& video, Attempt attempt) -> std::optional<Result<Previews>> {
    EXPECT_EQ(attempt, Attempt::Further);
    taken.push_back(video.file.id);
    // This offer arrives while 7 is still waiting and doesn't contain it. As 7 is missing from the
    // expected order, a new offer has to replace the old one.
    if (video.file.id == 8) attempts.offer(page_of({9, 8, 5}));
    // Counted after the id is stored, so that all four ids are in the vector once the waiting test
    // sees a 4.
    ++made;
    return Previews::Made;
  });
  attempts.offer(page_of({9, 8, 7, 6, 5, 4}));
  EXPECT_TRUE(eventually([&] { return made >= 4; }));
  EXPECT_THAT(taken, testing::ElementsAre(4, 8, 5, 9));
}

TEST(ProcessPage, ProcessesTheGivenNumberOfFilesAtOnce) {
  RetryBackoff backoff({10, 1h, 1h});
  std::atomic<int> begun = 0, in_progress = 0;
  auto outcome = process_page(page_of({1, 2, 3, 4, 5, 6, 7}), 3, never, backoff, [&](auto&, Attempt) {
    EXPECT_LE(++in_progress, 3);
    ++begun;
    // The first three calls can only get past this together, which proves that three threads are
    // at work. Later calls pass at once.
    EXPECT_TRUE(eventually([&] { return begun >= 3; }));
    --in_progress;
    return Previews::Made;
  });
  EXPECT_EQ(outcome.made, 7u);
}
