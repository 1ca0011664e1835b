/*
 * Writes the files of a made-up control group one at a time, and checks how they are read and from
 * which value on the limit counts as near.
 */
#include "service/job/thumbnail_sweep_job/job/memory_monitor.h"

#include <gtest/gtest.h>

#include <fstream>

#include "lib/files/scoped_temp_dir.h"
#include "lib/reflect/type.h"

TEST(MemoryUsage, IsReadFromTheControlGroupAndNearItsLimitFrom80Percent) {
  auto group = ScopedTempDirCreator::auto_setup().new_tempdir("cgroup").value();
  auto after_writing = [&](const char* file, const char* text) {
    std::ofstream(group.path() / file) << text;
    return read_memory_usage(group.path());
  };
  EXPECT_FALSE(after_writing("memory.max", "max\n"));
  EXPECT_EQ(debug(after_writing("memory.current", "1717986918\n").value()),
            "MemoryUsage { current_bytes: 1717986918, peak_bytes: None, limit_bytes: None }");
  EXPECT_FALSE(after_writing("memory.peak", "5\n")->is_near_limit());
  // 80 percent of 2147483648 is 1717986918.4, so this reading only counts as near because the
  // threshold is rounded down. One byte less doesn't.
  EXPECT_TRUE(after_writing("memory.max", "2147483648\n")->is_near_limit());
  EXPECT_FALSE(after_writing("memory.current", "1717986917\n")->is_near_limit());
}
