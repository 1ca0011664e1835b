#include "service/job/thumbnail_sweep_job/job/process_page.h"

#include <gmock/gmock.h>

#include "tests/testing/eventually.h"

using namespace std::chrono_literals;
using mysql_queries::VideoMediaFileWithoutThumbnail;

static std::vector<VideoMediaFileWithoutThumbnail> page_of(std::vector<int64_t> ids) {
  std::vector<VideoMediaFileWithoutThumbnail> page;
  for (auto id : ids) page.push_back({.id = id});
  return page;
}

TEST(RetryBackoff, DoublesTheDelayUpToItsCeilingAndStartsOverAfterASuccess) {
  RetryBackoff backoff({10, 30s, 30min});
  auto now = runtime::Clock::now();
  for (auto delay : {30s, 60s, 120s, 240s, 480s, 960s}) EXPECT_EQ(backoff.record_failure(1, now).delay, delay);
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
  for (int64_t id : {1, 2, 1}) backoff.record_failure(id, now += 1s);
  EXPECT_TRUE(backoff.has_failed(2));
  backoff.record_failure(3, now + 1s);
  EXPECT_TRUE(backoff.has_failed(1));
  EXPECT_FALSE(backoff.has_failed(2));
}

TEST(ProcessPage, TakesNewFilesFirstThenRetriesThatAreDue) {
  RetryBackoff backoff({10, 1h, 1h});
  for (int64_t id : {9, 7}) backoff.record_failure(id, runtime::Clock::now() - 1h);
  backoff.record_failure(6, runtime::Clock::now());
  std::vector<int64_t> taken;
  auto successes = process_page(page_of({10, 9, 8, 7, 6, 5}), 1, backoff,
                                [&](auto& file, Attempt) -> std::optional<Result<Previews>> {
                                  taken.push_back(file.id);
                                  if (file.id == 5) return std::nullopt;
                                  if (file.id == 8) return fail("damaged");
                                  return Previews::Made;
                                });
  EXPECT_THAT(taken, testing::ElementsAre(10, 8, 5, 9, 7));
  EXPECT_EQ(successes, 3u);
  EXPECT_TRUE(backoff.has_failed(8));
  EXPECT_FALSE(backoff.has_failed(9));
  EXPECT_FALSE(backoff.has_failed(5));
}

TEST(ProcessPage, PutsWhatTakesLongBehindTheOthers) {
  RetryBackoff backoff({10, 1ms, 1ms});
  std::vector<std::pair<int64_t, Attempt>> taken;
  auto action = [&](auto& file, Attempt attempt) {
    taken.emplace_back(file.id, attempt);
    return file.id == 2 && attempt == Attempt::First ? Previews::TakeLong : Previews::Made;
  };
  EXPECT_EQ(process_page(page_of({2}), 1, backoff, action), 0u);
  std::this_thread::sleep_for(2ms);
  EXPECT_EQ(process_page(page_of({2, 1}), 1, backoff, action), 2u);
  EXPECT_THAT(taken, testing::ElementsAre(std::pair(2, Attempt::First), std::pair(1, Attempt::First),
                                          std::pair(2, Attempt::Further)));
}

TEST(ProcessPage, WorksOnAsManyFilesAtOnceAsItMay) {
  RetryBackoff backoff({10, 1h, 1h});
  std::atomic<int> begun = 0, under_way = 0;
  auto successes = process_page(page_of({1, 2, 3, 4, 5, 6, 7}), 3, backoff, [&](auto&, Attempt) {
    EXPECT_LE(++under_way, 3);
    ++begun;
    EXPECT_TRUE(eventually([&] { return begun >= 3; }));
    --under_way;
    return Previews::Made;
  });
  EXPECT_EQ(successes, 7u);
}
