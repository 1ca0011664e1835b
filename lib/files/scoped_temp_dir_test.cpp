#include "lib/files/scoped_temp_dir.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>

using testing::MatchesRegex;
namespace fs = std::filesystem;

TEST(ScopedTempDir, GoesWithEverythingInIt) {
  ScopedTempDirCreator creator(fs::temp_directory_path());
  fs::path path;
  {
    auto directory = creator.new_tempdir("ffmpeg");
    ASSERT_TRUE(directory);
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

TEST(ScopedTempDir, LiesWhereTheEnvironmentSays) {
  auto base = *ScopedTempDirCreator("/tmp").new_tempdir("base");
  setenv("TMPDIR", "/nowhere", 1);
  setenv("TEMP_DIR", base.path().c_str(), 1);
  EXPECT_EQ(ScopedTempDirCreator::auto_setup().new_tempdir("x")->path().parent_path(), base.path());
  unsetenv("TEMP_DIR");
  EXPECT_FALSE(ScopedTempDirCreator::auto_setup().new_tempdir("x")) << "the folder does not exist";
  unsetenv("TMPDIR");
}
