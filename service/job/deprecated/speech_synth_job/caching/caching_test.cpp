/*
 * Replays short sequences of keys or times on a fresh object and joins the answers into one
 * string, so that an expected string reads as a timeline. The last test uses real files in a
 * temporary folder.
 */
#include <gtest/gtest.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "service/job/deprecated/speech_synth_job/caching/cache_miss_strategizer.h"
#include "service/job/deprecated/speech_synth_job/caching/semi_persistent_cache_dir.h"
#include "service/job/deprecated/speech_synth_job/caching/virtual_lfu_cache.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"
#include "tests/testing/test_database.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

TEST(VirtualLfuCache, ReplacesTheLeastUsedKeyOrTheOldestOfSeveral) {
  auto replaced = [](size_t capacity, std::string_view keys) {
    auto cache = must(VirtualLfuCache::with_capacity(capacity));
    std::string gone;
    for (char key : keys) gone += cache.insert_returning_replaced({key}).value_or("-");
    return gone;
  };
  // At D, B and C have one use each and A has two, so B goes as the older one. E then pushes out
  // C, and the returning B pushes out D.
  EXPECT_EQ(replaced(3, "ABCADEB"), "----BCD");
  EXPECT_EQ(replaced(2, "ABBACB"), "----BC");
  EXPECT_EQ(replaced(1, "AABA"), "--AB");
}

TEST(CacheMissStrategizer, LoadsAModelThatHasBeenMissingForLongEnough) {
  auto answers = [](std::vector<int> seconds) {
    CacheMissStrategizer strategizer(5s, 60s);
    std::string given;
    for (int second : seconds) {
      auto now = CacheMissStrategizer::Clock::time_point(second * 1s);
      given += strategizer.cache_miss("model", now) ? 'y' : 'n';
      EXPECT_FALSE(strategizer.cache_miss(std::to_string(second), now));
    }
    return given;
  };
  // Exactly 5 s after the first miss is still too early, 6 s is enough. The yes starts the count
  // afresh, so 7 gives no and 13 gives yes.
  EXPECT_EQ(answers({0, 3, 5, 6, 7, 13}), "nnnyny");
  EXPECT_EQ(answers({0, 5, 65}), "nny");
  // The gap of 61 s exceeds 60 s, so the first miss is forgotten and counting restarts at 61. In
  // the case above, a gap of exactly 60 s still counts.
  EXPECT_EQ(answers({0, 61, 66, 67}), "nnny");
}

TEST(SemiPersistentCacheDir, DeletesSomeSynthesizersWhenTheDiskIsFull) {
  EXPECT_TRUE(on_disk(filesys::file_write_bytes("/dev/full", "x")).error().is_filesystem_full);
  EXPECT_FALSE(on_disk(filesys::file_write_bytes("/", "x")).error().is_filesystem_full);

  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("models"));
  SemiPersistentCacheDir cache{folder.path()};
  EXPECT_FALSE(delete_tts_synthesizers_from_cache(cache));
  must(cache.create_directories());
  must(filesys::file_write_bytes(cache.custom_vocoder_model_path("VM:1"), ""));
  for (int i = 0; i < 40; ++i) must(filesys::file_write_bytes(cache.tts_synthesizer_model_path(std::to_string(i)), ""));
  // One call deletes at most 35 of the 40 files. An empty folder is a success.
  for (int remaining : {5, 0, 0}) {
    must(delete_tts_synthesizers_from_cache(cache));
    EXPECT_EQ(std::ranges::distance(fs::directory_iterator(folder.path() / "tts/synthesizer_models")), remaining);
  }
  EXPECT_TRUE(fs::exists(cache.custom_vocoder_model_path("VM:1")));
}
