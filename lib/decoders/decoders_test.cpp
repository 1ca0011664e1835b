/*
 * Runs real shell commands and the real decoder program to check that bounds, permits and the end
 * of the parent take effect. The commands are chosen so that one known limit stops them: CPU time,
 * memory or file size. Two tests bypass run() and ask() and send the decoder its questions
 * directly, as texts that each end with a NUL.
 */
#include "lib/decoders/decoders.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/eventually.h"
#include "tests/testing/media.h"

using namespace std::chrono_literals;
using namespace std::string_literals;
using decoders::Kind;

// A program that never ends by itself.
static const process::Command busy{.arguments = {"sh", "-c", "while :; do :; done"}};

static std::string decoder() { return std::filesystem::read_symlink("/proc/self/exe").replace_filename("decoder"); }

TEST(Decoders, KillAProgramThatExceedsItsBounds) {
  EXPECT_EQ(decoders::run(Kind::Decoding, busy, {1 << 30, 100ms})->status(), "signal: 9 (SIGKILL)");
  // It sleeps once x is filled, so it uses little CPU time and the memory bound must end it. The
  // numbers up to 3000000 take about 22.9 million bytes, more than 16 MiB.
  process::Command greedy{.arguments = {"sh", "-c", "x=$(seq 3000000); sleep 60"}};
  EXPECT_EQ(decoders::run(Kind::Decoding, greedy, {16 << 20, 60s})->status(), "signal: 9 (SIGKILL)");
  EXPECT_EQ(decoders::run(Kind::Decoding, {.arguments = {"printf", "x"}}, {16 << 20, 60s})->output, "x");
}

TEST(Decoders, LimitTheSizeOfWrittenFiles) {
  auto made = TemporaryFile::create().value();
  // Because of exec, head replaces the shell, and its signal shows up in the status. It writes 20
  // MiB, which is more than the default of 16 MiB but exactly what the second run allows.
  process::Command writes{.arguments = {"sh", "-c", "exec head -c 20M /dev/zero >" + made.path().string()}};
  EXPECT_EQ(decoders::run(Kind::Encoding, writes, {1 << 30, 60s})->status(), "signal: 25 (SIGXFSZ)");
  EXPECT_TRUE(decoders::run(Kind::Encoding, writes, {1 << 30, 60s, 20 << 20})->is_success());

  auto picture = TemporaryFile::create(make_picture("png")).value();
  const std::vector question = {"write_png"s, picture.path().string(), made.path().string()};
  for (uint64_t file_size : {100, 100'000})
    EXPECT_EQ(decoders::ask(question, {1 << 30, 60s, file_size}).has_value(), file_size == 100'000);
}

TEST(Decoders, LimitTheTimeForEachPictureSeparately) {
  // The picture is narrow, because a decoder that has used much memory isn't used again.
  auto picture = TemporaryFile::create(
      make_media({"-f", "lavfi", "-i", "testsrc2=size=100x20000:rate=1:duration=1", "-frames:v", "1"}, "png"));
  // All of them together take longer than this, but each one takes much less, even on a slow machine.
  constexpr auto time_for_each = 1s;
  // The decoder keeps running between questions, so this would fail if their CPU times were added
  // up.
  for (int i = 0; i < 30; ++i)
    ASSERT_TRUE(decoders::ask({"decode", picture->path().string()}, {1 << 30, time_for_each})) << i << " before";
}

TEST(Decoders, AcceptAnyExpectedUsage) {
  constexpr auto most = std::chrono::milliseconds::max();
  // The expected usage only selects the first permit, so it may be far above the bounds.
  for (auto kind : {Kind::Decoding, Kind::Encoding})
    for (process::Usage expected : {process::Usage{0, 25h}, {0, most}, {SIZE_MAX, 0ms}, {SIZE_MAX, most}})
      EXPECT_TRUE(decoders::run(kind, {.arguments = {"true"}}, {1 << 30, 60s}, expected)->is_success());
}

TEST(Decoders, ExitWhenTheirParentIsKilled) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("killed").value();
  auto pipe = folder.path() / "pipe";  // reading it blocks forever
  mkfifo(pipe.c_str(), 0600);
  void (*const readers[])(const std::string& file) = {
      [](auto& file) { (void)process::run({.arguments = {"cat", file}}); },
      [](auto& file) {
        auto program = process::ChildProcess::start({decoder()});
        // The second NUL is an empty text, which ends the question.
        auto question = "look\0"s + file + "\0\0"s;
        (void)!write(program->socket(), question.data(), question.size());
        pause();
      }};
  for (auto read : readers) {
    pid_t server = fork();
    if (server == 0) {
      read(pipe);
      _exit(1);
    }
    int end = -1;
    // Opening a pipe for writing with O_NONBLOCK fails until a reader has opened it, so success
    // proves that the program is reading.
    EXPECT_TRUE(eventually([&] { return (end = open(pipe.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC)) >= 0; }));
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
    // Nothing is ever written, so what ends this wait is the error state of a pipe whose last
    // reader is gone.
    EXPECT_TRUE(runtime::wait_for(end, runtime::Event::Readable, runtime::after(20s))) << "a program is still reading";
    close(end);
  }
}

// A temporary file would remain if the decoder is killed.
TEST(Decoders, KeepALargePictureInMemory) {
  auto picture = TemporaryFile::create(
      make_media({"-f", "lavfi", "-i", "color=size=6000x6000:rate=1:duration=1", "-frames:v", "1"}, "webp"));
  auto ended = process::run({.arguments = {"sh", "-c", R"(printf 'decode\0%s\0\0' "$1" | TMPDIR=/nowhere "$2")", "sh",
                                           picture->path(), decoder()}});
  // The first NUL ends the empty text that signals readiness, the second one the empty answer of a
  // successful decoding.
  EXPECT_EQ(ended->output, "\0\0"s);
}

TEST(Decoders, QuickWorkDoesNotWaitForSlowWork) {
  runtime::Loop loop;
  std::atomic<int> slow_left = 12;
  for (int i = 0; i < 12; ++i)
    loop.spawn([&, i] {
      runtime::task_values().caller.address = std::to_string(i);
      EXPECT_FALSE(decoders::run(Kind::Decoding, busy, {1 << 30, 1500ms})->is_success());
      --slow_left;
    });
  loop.spawn([&] {
    runtime::sleep_for(100ms);
    EXPECT_TRUE(decoders::run(Kind::Decoding, {.arguments = {"true"}}, {1 << 30, 3s})->is_success());
    // Slow programs give up the three permits of the first rank after 500 ms of CPU time, so the
    // quick one gets its turn while many still wait for the second rank.
    EXPECT_GE(slow_left, 6);
  });
  loop.stop();
  loop.run();
  EXPECT_EQ(slow_left, 0);
}
