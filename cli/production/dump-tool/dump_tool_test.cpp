/*
 * Runs the program to check that it ignores an unknown argument, logs under its own name, and
 * prints nothing if only warnings are enabled.
 */
#include <gtest/gtest.h>

#include "tests/testing/running_program.h"

TEST(DumpTool, LogsOneLineUnderItsOwnName) {
  auto ended = run_program("dump_tool", {{"LOG_FILTER", "warn,dump_tool=info"}}, {"--ignored"});
  EXPECT_TRUE(ended.is_success());
  EXPECT_TRUE(ended.error_output.ends_with(" INFO dump_tool] TODO...\n")) << ended.error_output;
  EXPECT_EQ(run_program("dump_tool", {{"LOG_FILTER", "warn"}}).error_output, "");
}
