#include "lib/log/log.h"

#include <gmock/gmock.h>

#include "lib/log/line_format.h"
#include "lib/log/quota_scope.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/support.h"

using testing::ContainsRegex;

static std::string logged_by(const std::function<void()>& work) {
  testing::internal::CaptureStderr();
  work();
  return testing::internal::GetCapturedStderr();
}

static std::string written(std::string_view message) {
  return logged_by([&] { logging::write(LogLevel::Error, "wallets", message); });
}

TEST(Log, TruncatesALongMessageAndSaysSo) {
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
  const std::pair<std::string_view, std::string> cases[] = {
      {"x\n[2026-01-01T00:00:00Z ERROR wallets] y", R"(x\n[2026-01-01T00:00:00Z ERROR wallets] y)"},
      {"a\r\n", R"(a\r\n)"},
      {"a\v\f\x1b[1Gb", R"(a\u{b}\u{c}\u{1b}[1Gb)"},
      {"a\u0085b\u2028c", R"(a\u{85}b\u{2028}c)"},
      {"caf\u00e9\t\"\u2026\" \\", "caf\u00e9\t\"\u2026\" \\"},
  };
  for (const auto& [message, shown] : cases)
    EXPECT_THAT(written(message), testing::EndsWith(" wallets] " + shown + "\n"));

  logging::set_line_format([](auto level, auto message) { return fmt::format("{}: {}\n", level, message); });
  EXPECT_EQ(written("a\nERROR: b"), "ERROR: a\\nERROR: b\n");
  logging::set_line_format(nullptr);
}

TEST(Log, SaysThatLinesAreOmittedWhenAQuotaIsUsedUp) {
  auto flood = [](size_t lines, size_t size) {
    for (size_t i = 0; i < lines; ++i) log_info("{}", std::string(size, 'x'));
  };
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
        log_error("what came of it");
      });
      EXPECT_THAT(log, ContainsRegex("Omitting further log lines[^\n]*\n[^\n]*what came of it\n$")) << name;
      EXPECT_LE(std::ranges::count(log, '\n'), 1002) << name;
      EXPECT_LE(log.size(), 1'200'000) << name;
    }
    EXPECT_EQ(std::ranges::count(logged_by([&] { flood(5000, 1); }), '\n'), 5000) << "no limit without a quota";
  });
}
