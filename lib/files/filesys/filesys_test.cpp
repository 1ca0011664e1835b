/*
 * Checks reading, writing, inspecting and deleting with real files, including the texts of errors.
 */
#include "lib/files/filesys/filesys.h"

#include <gtest/gtest.h>

#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"

TEST(Files, ReadsWhatWasWritten) {
  // Declared outside the block to be used after the temporary file is gone.
  std::filesystem::path path;
  {
    // Larger than the buffer of 8192 bytes, so that reading takes several rounds.
    std::string content(100'000, 'x');
    auto file = TemporaryFile::create(content);
    ASSERT_TRUE(file);
    path = file->path();
    EXPECT_EQ(filesys::file_read_bytes(path), content);
    EXPECT_EQ(filesys::file_size(path), 100'000);
  }
  EXPECT_FALSE(std::filesystem::exists(path));
  EXPECT_TRUE(filesys::file_read_bytes(path).error().display().ends_with("No such file or directory"));
  EXPECT_TRUE(filesys::file_size(path).error().display().ends_with("No such file or directory"));
  // A directory can be opened like a file, but reading from it fails.
  EXPECT_FALSE(filesys::file_read_bytes("/tmp"));
  EXPECT_EQ(filesys::file_size("/tmp").error().display(), "path \"/tmp\" is not a file");
  EXPECT_EQ(filesys::path_to_string("a\xff/b"), "a\uFFFD/b");
}

TEST(Files, AreWrittenCheckedAndDeleted) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("files").value();
  auto path = folder.path() / "file";
  ASSERT_TRUE(filesys::file_write_bytes(path, "something longer"));
  // Shorter than before, so that leftovers would show up as "shorthing longer".
  ASSERT_TRUE(filesys::file_write_bytes(path, "short"));
  EXPECT_EQ(filesys::file_read_bytes(path), "short");
  // This device can be opened but rejects what is written. A single byte fits into the buffer, so
  // the error appears only when that is flushed.
  EXPECT_TRUE(filesys::file_write_bytes("/dev/full", "x").error().display().ends_with("No space left on device"));

  EXPECT_TRUE(filesys::check_file_exists(path));
  EXPECT_TRUE(filesys::check_directory_exists("/"));
  EXPECT_EQ(filesys::check_file_exists("/").error().display(), "Path isn't a file: \"/\"");
  EXPECT_TRUE(filesys::check_directory_exists(path).error().display().starts_with("Path isn't a directory: \""));
  filesys::safe_delete_file(path);
  EXPECT_TRUE(filesys::check_file_exists(path).error().display().starts_with("Path doesn't exist: \""));
}
