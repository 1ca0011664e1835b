/*
 * Checks that a temporary file can't be seen in its folder and yet can be read by a child process.
 */
#include "lib/files/temporary_file.h"

#include <gtest/gtest.h>

#include "lib/files/scoped_temp_dir.h"
#include "lib/process/process.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

TEST(TemporaryFile, HasNoNameInItsFolderButCanBeReadByOtherPrograms) {
  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("files"));
  SetEnvironment temporary_folder("TEMP_DIR", folder.path());
  auto created = must(TemporaryFile::create("first"));
  must(created.append(", second"));
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));

  auto file = std::move(created);
  // The path leads through this process's descriptor, so it must still work after the move.
  EXPECT_EQ(must(process::run({.arguments = {"cat", file.path().string()}})).output, "first, second");
}
