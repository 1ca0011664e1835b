/*
 * Starts real programs, mostly shells, and judges them by their output, their status and the time
 * they take. A program that was killed still gives a result, whose status names the signal; only
 * one that can't be started gives an error.
 */
#include "lib/process/process.h"

#include <gtest/gtest.h>

#include <fstream>

#include "lib/files/temporary_file.h"
#include "lib/runtime/runtime.h"

using namespace std::chrono_literals;

TEST(Process, PassesArgumentsUnchangedAndCollectsTheOutput) {
  auto echo = process::run({.arguments = {"printf", "%s|", "a b", "$(id)", "'\"*", ""}});
  ASSERT_TRUE(echo);
  EXPECT_TRUE(echo->is_success());
  EXPECT_EQ(echo->output, "a b|$(id)|'\"*||");

  // cat ends at once because the input is empty. ls lists the open descriptors, which shows that
  // none of ours were inherited.
  auto both = process::run({.arguments = {"sh", "-c", "cat; seq 1 200000; seq 5 >&2; ls /proc/self/fd >&2; exit 7"},
                            .largest_output = 70'000});
  ASSERT_TRUE(both);
  EXPECT_EQ(both->status(), "exit status: 7");
  EXPECT_EQ(both->output.size(), 70'000);
  EXPECT_TRUE(both->output.ends_with("\n200000\n"));
  EXPECT_EQ(both->error_output, "1\n2\n3\n4\n5\n0\n1\n2\n3\n");  // 3 is the folder that ls reads
  EXPECT_FALSE(process::run({.arguments = {"no-such-program"}}));
}

TEST(Process, KillsAProgramThatMayNotContinue) {
  auto holds_little = [](const process::Usage& usage) { return usage.memory < 16 << 20; };
  // The shell keeps almost 23 MB of numbers in x, more than the 16 MiB allowed, and is killed long
  // before the sleep ends.
  auto greedy =
      process::run({.arguments = {"sh", "-c", "echo begun; x=$(seq 3000000); sleep 60"}, .may_go_on = holds_little});
  EXPECT_EQ(greedy->status(), "signal: 9 (SIGKILL)");
  EXPECT_EQ(greedy->output, "begun\n");
  EXPECT_FALSE(greedy->timed_out);
  auto works_little = [](const process::Usage& usage) { return usage.cpu_time < 200ms; };
  auto busy = process::run({.arguments = {"sh", "-c", "while :; do :; done"}, .may_go_on = works_little});
  EXPECT_EQ(busy->status(), "signal: 9 (SIGKILL)");
  EXPECT_TRUE(process::run({.arguments = {"sleep", "0.1"}, .may_go_on = works_little})->is_success());
  // Sleeping uses hardly any CPU time, so only the timeout can end this one.
  EXPECT_TRUE(process::run({.arguments = {"sleep", "60"}, .timeout = 100ms, .may_go_on = works_little})->timed_out);
}

TEST(Process, TheKernelEnforcesTheLimits) {
  auto file = TemporaryFile::create().value();
  // With exec, head replaces the shell, so the signal that ends head is the status that run()
  // sees.
  auto write = "exec head -c 5000 /dev/zero >" + file.path().string();
  EXPECT_TRUE(process::run({.arguments = {"sh", "-c", write}})->is_success());
  auto large = process::run({.arguments = {"sh", "-c", write}, .limits = {.file_size = 4000}});
  EXPECT_EQ(large->status(), "signal: 25 (SIGXFSZ)");
  // The limit is rounded up to whole seconds, plus one: 10 ms becomes 2 seconds.
  auto busy = process::run({.arguments = {"sh", "-c", "while :; do :; done"}, .limits = {.cpu_time = 10ms}});
  EXPECT_EQ(busy->status(), "signal: 24 (SIGXCPU)");
}

TEST(Process, TheProgramIsKilledFirstIfMemoryRunsOut) {
  auto points = [] {
    std::string text;
    std::getline(std::ifstream("/proc/self/oom_score_adj"), text);
    return text;
  };
  auto ours = points();
  EXPECT_EQ(process::run({.arguments = {"cat", "/proc/self/oom_score_adj"}})->output, "1000\n");
  // The child raises its score while it still shares our memory, so this checks that ours stayed
  // the same.
  EXPECT_EQ(points(), ours);
}

TEST(Process, ReturnsWhenTheProgramEndsOrTimesOut) {
  runtime::Loop loop;
  loop.spawn([] {
    auto start = runtime::Clock::now();
    auto late = process::run({.arguments = {"sleep", "5"}, .timeout = 100ms});
    ASSERT_TRUE(late);
    EXPECT_TRUE(late->timed_out);
    EXPECT_EQ(late->status(), "signal: 9 (SIGKILL)");
    // The background sleep holds the outputs open for 5 seconds, but run() waits only for the
    // shell.
    auto daemon = process::run({.arguments = {"sh", "-c", "sleep 5 & exit 0"}});
    EXPECT_TRUE(daemon && daemon->is_success());
    EXPECT_LT(runtime::Clock::now() - start, 3s);
  });
  loop.stop();
  loop.run();
}
