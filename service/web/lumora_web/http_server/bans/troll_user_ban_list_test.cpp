/*
 * Checks how sets are counted and replaced, and how a directory is loaded through the environment
 * variable.
 */
#include "service/web/lumora_web/http_server/bans/troll_user_ban_list.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>

#include "lib/files/scoped_temp_dir.h"
#include "tests/testing/support.h"

TEST(TrollUserBanList, CountsTheTokensOfItsSets) {
  TrollUserBanList bans;
  EXPECT_EQ(bans.add_set("a", {"user_1", "user_2"}), std::nullopt);
  EXPECT_EQ(bans.add_set("b", {"user_1"}), std::nullopt);
  EXPECT_EQ(bans.total_user_token_count(), 3);
  // Replacing a returns its old set and leaves one token in each set, 2 in total.
  EXPECT_EQ(bans.add_set("a", {"user_3"}), (TrollUserSet{"user_1", "user_2"}));
  EXPECT_EQ(bans.total_user_token_count(), 2);
}

TEST(TrollUserBanList, IsReadFromAFolderOfFilesOrStaysEmpty) {
  auto folder = *ScopedTempDirCreator("/tmp").new_tempdir("bans");
  SetEnvironment directory("USER_TOKEN_TROLL_BAN_DIRECTORY", folder.path().string());
  // The comment is skipped, and user_1 counts once despite its blank and its repetition. That
  // makes 2 tokens here and 1 in b.txt, 3 in total.
  std::ofstream(folder.path() / "a.txt") << "# spam\n user_1\nuser_1\nuser_2\n";
  std::ofstream(folder.path() / "b.txt") << "user_1\n";
  EXPECT_EQ(load_troll_user_token_bans().total_user_token_count(), 3);
  // A subdirectory can't be read as a list, so even the two good files no longer count.
  std::filesystem::create_directory(folder.path() / "c");
  EXPECT_EQ(load_troll_user_token_bans().total_user_token_count(), 0);
  SetEnvironment missing("USER_TOKEN_TROLL_BAN_DIRECTORY", "/nowhere");
  EXPECT_EQ(load_troll_user_token_bans().total_user_token_count(), 0);
}
