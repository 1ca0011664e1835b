/*
 * Checks the log by what reaches standard error. Tests of the content capture it with gtest, while
 * tests of concurrent writers replace it with a pipe whose slow reader makes them wait or lose
 * lines. Standard error and the line format belong to the whole process, so whoever changes them
 * must restore them before the next test.
 */
#include "lib/log/log.h"

#include <fcntl.h>
#include <gmock/gmock.h>

#include <thread>

#include "lib/log/line_format.h"
#include "lib/log/quota_scope.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;
using testing::_;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::Pair;

static std::string logged_by(const std::function<void()>& work) {
  testing::internal::CaptureStderr();
  work();
  return testing::internal::GetCapturedStderr();
}

static std::string written(std::string_view message) {
  // Calls write() directly, so neither the filter nor a target derived from this file plays a
  // part.
  return logged_by([&] { logging::write(LogLevel::Error, "wallets", message); });
}

TEST(Log, TruncatesALongMessageAndSaysSo) {
  // The limit is 16384 bytes. In the third case, 16383 bytes and a two-byte "é" make 16385. A cut
  // at the limit would split the "é", so both of its bytes are left out. The last case shows that
  // the omitted bytes are counted before line breaks are escaped.
  const std::string longest(16 << 10, 'x'), shorter = longest.substr(1);
  const std::pair<std::string, std::string> cases[] = {
      {longest, longest},
      {longest + "yy", longest + "\u2026 and 2 bytes more"},
      {shorter + "\u00e9", shorter + "\u2026 and 2 bytes more"},
      {longest + std::string(2 << 20, '\n'), longest + "\u2026 and 2097152 bytes more"},
  };
  for (const auto& [message, shown] : cases) EXPECT_THAT(written(message), testing::EndsWith("] " + shown + "\n"));
}

TEST(Log, AMessageIsAlwaysOnOneLine) {
  // U+00A0 is the first character after the escaped controls. The second byte of U+00DB is 0x9B,
  // like that of the control U+009B, so it must not be judged by that byte alone.
  const std::pair<std::string_view, std::string> cases[] = {
      {"x\n[2026-01-01T00:00:00Z ERROR wallets] y", R"(x\n[2026-01-01T00:00:00Z ERROR wallets] y)"},
      {"a\r\n", R"(a\r\n)"},
      {"a\v\f\x1b[1Gb", R"(a\u{b}\u{c}\u{1b}[1Gb)"},
      {"a\u0085b\u2028c", R"(a\u{85}b\u{2028}c)"},
      {"\u0080\u009b2J\u009f\u00a0\u00db", "\\u{80}\\u{9b}2J\\u{9f}\u00a0\u00db"},
      {"caf\u00e9\t\"\u2026\" \\", "caf\u00e9\t\"\u2026\" \\"},
  };
  for (const auto& [message, shown] : cases)
    EXPECT_THAT(written(message), testing::EndsWith(" wallets] " + shown + "\n"));

  logging::set_line_format([](auto level, auto message) { return fmt::format("{}: {}\n", level, message); });
  EXPECT_EQ(written("a\nERROR: b"), "ERROR: a\\nERROR: b\n");
  logging::set_line_format(nullptr);
}

// Runs the work while standard error is a pipe with a slow reader, as in a container, and returns what was logged. The
// reader begins at `start`, or when the work is done.
static std::string piped_by(const std::function<void()>& work, int flags = 0, runtime::Deadline start = {}) {
  int ends[2];
  EXPECT_EQ(pipe(ends), 0);
  fcntl(ends[1], F_SETFL, flags);
  int before = dup(STDERR_FILENO);
  dup2(ends[1], STDERR_FILENO);
  // Leaves standard error as the only write end. The reader gets its end of file when that is
  // restored below, which must therefore happen before the join.
  close(ends[1]);
  std::string log;
  std::atomic<bool> is_done = false;
  std::jthread reader([&] {
    while (!is_done && runtime::Clock::now() < start) std::this_thread::sleep_for(1ms);
    char part[4096];
    // Takes at most 4096 bytes per millisecond, so that fast writers fill the pipe.
    for (ssize_t size; (size = read(ends[0], part, sizeof part)) > 0; std::this_thread::sleep_for(1ms))
      log.append(part, size);
  });
  work();
  is_done = true;
  dup2(before, STDERR_FILENO);
  close(before);
  reader.join();
  close(ends[0]);
  return log;
}

TEST(Log, OtherThreadsDoNotWriteIntoALongLine) {
  auto lines_of_length = [](int flags) {
    auto log = piped_by(
        [] {
          std::vector<std::jthread> threads;
          // The first size stays below PIPE_BUF, which is 4096 on Linux, and the others exceed it.
          // A line broken by another would add a further length to the three expected.
          for (size_t size : {10, 5'000, 10'000})
            threads.emplace_back([size] {
              for (int i = 0; i < 100; ++i) log_info("{}", std::string(size, 'x'));
            });
        },
        flags);
    std::map<size_t, int> found;
    std::istringstream lines(log);
    for (std::string line; std::getline(lines, line);) ++found[line.size()];
    return found;
  };
  auto all = lines_of_length(0);
  EXPECT_THAT(all, ElementsAre(Pair(_, 100), Pair(_, 100), Pair(_, 100)));
  // Some lines are missing here, but the others are whole.
  for (auto [length, count] : lines_of_length(O_NONBLOCK)) EXPECT_TRUE(all.contains(length)) << length;
}

TEST(Log, AStoppedReaderOfANonBlockingPipeStopsNobody) {
  auto start = runtime::after(10s);
  auto log_much = [&] {
    for (int i = 0; i < 100; ++i) log_info("{}", std::string(10'000, 'x'));
    // The reader starts at this same time, so a writer that had to wait for it would be too late
    // here.
    EXPECT_LT(runtime::Clock::now(), start);
  };
  piped_by(log_much, O_NONBLOCK, start);
}

TEST(Log, ALineGetsItsTurnWhileOtherThreadsLogWithoutPause) {
  for (auto [size, size_of_others] : {std::pair(10, 10'000), std::pair(10'000, 10)})
    piped_by([&] {
      std::atomic<bool> is_written = false;
      // Also ends the other threads, so that a line that never gets its turn fails the test
      // instead of hanging it.
      auto deadline = runtime::after(10s);
      std::vector<std::jthread> others;
      for (int i = 0; i < 8; ++i)
        others.emplace_back([&] {
          while (!is_written && runtime::Clock::now() < deadline) log_info("{}", std::string(size_of_others, 'x'));
        });
      std::this_thread::sleep_for(100ms);
      log_info("{}", std::string(size, 'y'));
      is_written = true;
      EXPECT_LT(runtime::Clock::now(), deadline) << size;
    });
}

TEST(Log, SaysThatLinesAreOmittedWhenAQuotaIsUsedUp) {
  auto flood = [](size_t lines, size_t size) {
    for (size_t i = 0; i < lines; ++i) log_info("{}", std::string(size, 'x'));
  };
  // The second flood stays below 1000 lines, but each is cut to 16 KiB, so about 64 of them use up
  // the 1 MiB. In the third, neither task reaches 1000 lines alone, only both together with 1200.
  const std::pair<std::string_view, std::function<void()>> floods[] = {
      {"many lines", [&] { flood(5000, 1); }},
      {"long lines", [&] { flood(900, 60'000); }},
      {"lines from several tasks",
       [&] {
         runtime::Parker done;
         runtime::spawn([&] { flood(600, 1), done.unpark(); });
         done.park();
         runtime::offload([&] { flood(600, 1); });
       }},
  };
  on_loop_and_thread([&] {
    for (const auto& [name, work] : floods) {
      auto log = logged_by([&] {
        logging::QuotaScope quota;
        work();
        // Errors have their own quota, so this line still appears after the notice.
        log_error("what came of it");
      });
      EXPECT_THAT(log, ContainsRegex("Omitting further log lines[^\n]*\n[^\n]*what came of it\n$")) << name;
      // 1000 lines, the notice and the error.
      EXPECT_LE(std::ranges::count(log, '\n'), 1002) << name;
      // Bytes are added after a line is written, so the last one may exceed 1 MiB, or 1048576
      // bytes.
      EXPECT_LE(log.size(), 1'200'000) << name;
    }
    EXPECT_EQ(std::ranges::count(logged_by([&] { flood(5000, 1); }), '\n'), 5000) << "no limit without a quota";
  });
}
