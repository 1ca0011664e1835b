/*
 * Checks the parser on single lines, then the effect of a whole file on the environment.
 */
#include "lib/easyenv/dotenv.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/testing/support.h"

TEST(Dotenv, ReadsOneLine) {
  struct Case {
    std::string_view line;
    std::optional<DotenvEntry> entry;
  };
  for (auto& [line, entry] : std::vector<Case>{
           {"", std::nullopt},
           {"  # KEY=value", std::nullopt},
           {"KEY=value", {{"KEY", "value"}}},
           {"  export KEY = two words \r", {{"KEY", "two words"}}},
           {"URL=mysql://a:b@host/db?x=1#y", {{"URL", "mysql://a:b@host/db?x=1#y"}}},
           {"KEY=value # comment", {{"KEY", "value"}}},
           {"KEY= # comment", {{"KEY", ""}}},
           {"KEY=", {{"KEY", ""}}},
           {"KEY=' $a \\n # ' # comment", {{"KEY", " $a \\n # "}}},
           {R"(KEY="a \"b\"\n\\")", {{"KEY", "a \"b\"\n\\"}}},
       }) {
    auto parsed = parse_dotenv_line(line);
    ASSERT_TRUE(parsed) << line;
    EXPECT_EQ(*parsed, entry) << line;
  }
  // Each line breaks one rule: no '=', an empty key, a blank in the key, a leading digit, an open
  // quote, text after the closing quote.
  for (auto line : {"KEY", "=value", "two words=value", "1KEY=value", "KEY=\"open", "KEY='a'b"})
    EXPECT_FALSE(parse_dotenv_line(line)) << line;
}

TEST(Dotenv, KeepsWhatIsSetAndStopsAtABadLine) {
  // The process ID keeps test processes that run at the same time from sharing a file.
  auto file = std::filesystem::temp_directory_path() / fmt::format("dotenv_test.{}", getpid());
  std::ofstream(file) << "DOTENV_TEST_A=file\nDOTENV_TEST_B=file\nDOTENV_TEST_B=later\nsecret\nDOTENV_TEST_C=file\n";
  SetEnvironment set("DOTENV_TEST_A", "process"), unset("DOTENV_TEST_B", std::nullopt);
  auto loaded = load_dotenv(file);
  // Removed before the first assertion, so that a failure leaves no file behind. The last check
  // also needs it gone.
  std::filesystem::remove(file);
  ASSERT_FALSE(loaded);
  // Only the end is compared, because the message starts with the file's path.
  EXPECT_TRUE(loaded.error().message().ends_with("line 4: the '=' is missing"));
  EXPECT_STREQ(std::getenv("DOTENV_TEST_A"), "process");
  EXPECT_STREQ(std::getenv("DOTENV_TEST_B"), "file");
  EXPECT_EQ(std::getenv("DOTENV_TEST_C"), nullptr);
  EXPECT_FALSE(load_dotenv(file));
}
