#include "lib/decoders/decoders.h"

#include <gtest/gtest.h>

#include "lib/files/temporary_file.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/media.h"

using namespace std::chrono_literals;
using namespace std::string_literals;
using decoders::Kind;

// A program that never ends by itself.
static const process::Command busy{.arguments = {"sh", "-c", "while :; do :; done"}};

TEST(Decoders, EndWhatExceedsItsBounds) {
  EXPECT_EQ(decoders::run(Kind::Look, busy, {1 << 30, 100ms})->status(), "signal: 9 (SIGKILL)");
  process::Command greedy{.arguments = {"sh", "-c", "x=$(seq 3000000); sleep 60"}};
  EXPECT_EQ(decoders::run(Kind::Look, greedy, {16 << 20, 60s})->status(), "signal: 9 (SIGKILL)");
  EXPECT_EQ(decoders::run(Kind::Look, {.arguments = {"printf", "x"}}, {16 << 20, 60s})->output, "x");
}

// A file of its own would stay behind when it is killed.
TEST(Decoders, HoldALargePictureInMemory) {
  auto picture = TemporaryFile::create(
      make_media({"-f", "lavfi", "-i", "color=size=6000x6000:rate=1:duration=1", "-frames:v", "1"}, "webp"));
  auto decoder = std::filesystem::read_symlink("/proc/self/exe").replace_filename("decoder");
  auto ended = process::run({.arguments = {"sh", "-c", R"(printf 'decode\0%s\0\0' "$1" | TMPDIR=/nowhere "$2")", "sh",
                                           picture->path(), decoder}});
  EXPECT_EQ(ended->output, "\0\0"s);
}

TEST(Decoders, QuickWorkDoesNotWaitForSlowWork) {
  runtime::Loop loop;
  std::atomic<int> slow_left = 12;
  for (int i = 0; i < 12; ++i)
    loop.spawn([&, i] {
      runtime::task_values().caller.address = std::to_string(i);
      EXPECT_FALSE(decoders::run(Kind::Look, busy, {1 << 30, 1500ms})->is_success());
      --slow_left;
    });
  loop.spawn([&] {
    runtime::sleep_for(100ms);
    EXPECT_TRUE(decoders::run(Kind::Look, {.arguments = {"true"}}, {1 << 30, 3s})->is_success());
    EXPECT_GE(slow_left, 6);
  });
  loop.stop();
  loop.run();
  EXPECT_EQ(slow_left, 0);
}
