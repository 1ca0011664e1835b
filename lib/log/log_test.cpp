#include "lib/log/log.h"

#include <gmock/gmock.h>

#include "lib/log/line_format.h"

static std::string written(std::string_view message) {
  testing::internal::CaptureStderr();
  logging::write(LogLevel::Error, "wallets", message);
  return testing::internal::GetCapturedStderr();
}

TEST(Log, ALongRecordIsCutAndSaysSo) {
  const std::string longest(16 << 10, 'x'), shorter = longest.substr(1);
  const std::pair<std::string, std::string> cases[] = {
      {longest, longest},
      {longest + "yy", longest + "\u2026 and 2 bytes more"},
      {shorter + "\u00e9", shorter + "\u2026 and 2 bytes more"},
      {longest + std::string(2 << 20, '\n'), longest + "\u2026 and 2097152 bytes more"},
  };
  for (const auto& [message, shown] : cases) EXPECT_THAT(written(message), testing::EndsWith("] " + shown + "\n"));
}

TEST(Log, ARecordIsOneLineWhateverItsMessageHolds) {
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
