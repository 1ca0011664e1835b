/*
 * Passes argument lists through parse_or_exit for a small tool with one text option and one flag.
 * Invalid lists must end the process with status 2, so they run as death tests, while valid ones
 * return the name.
 */
#include "lib/command_line/command_line.h"

#include <gtest/gtest.h>

static std::string name_in(std::vector<const char*> arguments) {
  CLI::App app;
  std::string name;
  app.add_option("-n,--name", name);
  app.add_flag("-d,--dry-run");
  // Parsing skips the first argument, which is the program's name.
  arguments.insert(arguments.begin(), "tool");
  parse_or_exit(app, static_cast<int>(arguments.size()), arguments.data());
  return name;
}

TEST(CommandLine, NeverTakesAFlagAsAValue) {
  // In this style the child process starts the test program anew instead of continuing after a
  // bare fork, which is unreliable with several threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const std::vector<const char*> slips[] = {
      {"--name", "--dry-run"}, {"--name", "--help"}, {"--name", "--"}, {"--name=", "--dry-run"},
      {"--name=", "ann"},      {"-n", "-d"},         {"-dn", "-h"},    {"--name"},
      {"--dry-run="}};
  for (const auto& slip : slips)
    EXPECT_EXIT(name_in(slip), testing::ExitedWithCode(2), "value") << testing::PrintToString(slip);

  EXPECT_EQ(name_in({"--dry-run", "--name", "ann"}), "ann");
  EXPECT_EQ(name_in({"--name", "", "-d"}), "");
  // Only an equals sign that is both the first and the last character counts as a missing value.
  EXPECT_EQ(name_in({"--name=-a=", "-d"}), "-a=");
  EXPECT_EQ(name_in({"-nann", "-d"}), "ann");
  EXPECT_EQ(name_in({"-dn", "ann"}), "ann");
}
