#include <gtest/gtest.h>

#include <cstdlib>

int main(int argc, char** argv) {
  setenv("ABORT_ON_BROKEN_RULES", "true", 1);  // inherited by the programs that tests start
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
