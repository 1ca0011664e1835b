/*
 * Checks pruning by direct calls and through the running program, on a temporary tree of small
 * files whose access times the tests choose. add() creates a file with such a time, and files()
 * lists what is left afterwards.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "cli/production/model-cache-pruner/prune.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "tests/testing/eventually.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

class ModelCachePruner : public testing::Test {
 protected:
  ScopedTempDir folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("models"));
  fs::path root = folder.path();

  void add(const fs::path& name, time_t read_at) {
    fs::create_directories((root / name).parent_path());
    must(filesys::file_write_bytes(root / name, "weights"));
    // A file read at 10 is modified at 990, so sorting by the wrong time would remove the newest
    // files and fail the test.
    timespec times[] = {{read_at, 0}, {1000 - read_at, 0}};  // the modification times are in the opposite order
    ASSERT_EQ(utimensat(AT_FDCWD, (root / name).c_str(), times, 0), 0);
  }
  std::vector<std::string> files() const {
    std::vector<std::string> names;
    // This iterator doesn't follow links to folders by default, so the circular link in the test
    // below can't trap it.
    for (const auto& entry : fs::recursive_directory_iterator(root))
      if (!entry.is_symlink() && entry.is_regular_file()) names.push_back(entry.path().filename());
    return names;
  }
};

TEST_F(ModelCachePruner, KeepsTheModelsThatWereReadLastAndAllOtherFiles) {
  add("tm:other", 1);
  add("XTM:other", 2);
  add("TM:folder/other", 3);
  add("TM:oldest", 10);
  add("a/b/VM:old", 20);
  add("a/VM:new", 30);
  add("TM:newest", 40);
  fs::create_symlink(root / "TM:newest", root / "link");  // must not count as another file
  fs::create_symlink(root / "nothing", root / "TM:dangling");
  // Following this link would lead back to the top of the tree.
  fs::create_symlink(root, root / "a/circle");

  // Without `confirm` this is a dry run, so all 7 regular files remain: 4 models and 3 others.
  prune({.directory = root, .keep = 2});
  EXPECT_EQ(files().size(), 7u);
  prune({.directory = root, .keep = 2, .confirm = true});
  // Of the access times 10, 20, 30 and 40, the two lowest are surplus. The file in TM:folder
  // stays, because only a file's own name is tested, not its folder's.
  EXPECT_THAT(files(), UnorderedElementsAre("tm:other", "XTM:other", "other", "VM:new", "TM:newest"));
  // A root that doesn't exist yields no files, so even `keep` = 0 removes nothing.
  prune({.directory = root / "missing", .keep = 0, .confirm = true});
  EXPECT_EQ(files().size(), 5u);
}

TEST_F(ModelCachePruner, RunsUntilItIsStopped) {
  add("TM:old", 10);
  add("TM:new", 20);
  RunningProgram pruner("model_cache_pruner", {}, {"-d", root, "-k", "1", "--confirm"});
  ASSERT_TRUE(pruner.wait_for_log("Files total: 2 ; to delete: 1")) << pruner.log();
  // The program logs the totals before it removes anything, so the file may still exist for a
  // moment.
  EXPECT_TRUE(eventually([&] { return !fs::exists(root / "TM:old"); }));
  EXPECT_THAT(files(), UnorderedElementsAre("TM:new"));

  EXPECT_EQ(run_program("model_cache_pruner", {}).code, 2);
  EXPECT_EQ(run_program("model_cache_pruner", {}, {"-d", root, "--keep=-1"}).code, 2);
  EXPECT_EQ(run_program("model_cache_pruner", {}, {"--version"}).output, "model-cache-pruner 0.0.1\n");
}
