/*
 * Checks the names and the lifetime of temporary directories, and which environment variable
 * decides where they and temporary files are created.
 */
#include "lib/files/scoped_temp_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "lib/files/temporary_file.h"
#include "tests/testing/support.h"

using testing::MatchesRegex;
namespace fs = std::filesystem;

TEST(ScopedTempDir, IsRemovedWithEverythingInIt) {
  ScopedTempDirCreator creator(fs::temp_directory_path());
  fs::path path;
  {
    auto directory = creator.new_tempdir("ffmpeg");
    ASSERT_TRUE(directory);
    // Only the new owner may remove the directory, at the end of this block.
    auto moved = *std::move(directory);
    path = moved.path();
    EXPECT_THAT(path.filename(), MatchesRegex("ffmpeg\\.[A-Za-z0-9]{12}"));
    EXPECT_THAT(creator.new_tempdir("")->path().filename(), MatchesRegex("[A-Za-z0-9]{12}"));
    fs::create_directory(path / "frames");
    std::ofstream(path / "frames" / "1.png") << "x";
    ASSERT_TRUE(fs::exists(path / "frames" / "1.png"));
  }
  EXPECT_FALSE(fs::exists(path));
}

TEST(ScopedTempDir, IsCreatedWhereTheEnvironmentSays) {
  auto base = *ScopedTempDirCreator("/tmp").new_tempdir("base");
  // The second choice doesn't exist, so creation fails if it is wrongly preferred.
  SetEnvironment second_choice("TMPDIR", "/nowhere"), first_choice("TEMP_DIR", base.path());
  EXPECT_EQ(ScopedTempDirCreator::auto_setup().new_tempdir("x")->path().parent_path(), base.path());
  // The file's path is a link in /proc, which still tells the folder of the unlinked file.
  EXPECT_EQ(fs::read_symlink(TemporaryFile::create()->path()).parent_path(), base.path());
  // An unset and an empty variable must both lead to TMPDIR.
  for (const auto& nothing : {std::optional<std::string>(), std::optional<std::string>("")}) {
    SetEnvironment unset("TEMP_DIR", nothing);
    EXPECT_FALSE(ScopedTempDirCreator::auto_setup().new_tempdir("x")) << "the folder does not exist";
    EXPECT_FALSE(TemporaryFile::create());
  }
}
