/*
 * Pins the exact paths, because files already stored can be found only while the rules stay the
 * same. If an expected path here no longer matches, the code has to change back, not the test.
 */
#include "schema/buckets/bucket_paths/bucket_paths.h"

#include <gtest/gtest.h>

#include "lib/random/random.h"

namespace bucket_paths {

TEST(BucketPaths, AreMadeFromTheStoredHashPrefixAndSuffix) {
  using Text = std::optional<std::string>;
  const auto none = std::nullopt;
  // Each case is a hash, a prefix, a suffix and the path. The short hashes show the edges: six
  // characters give the full five levels, five give four, two give one, and an empty hash leaves
  // an empty folder name. The case with an empty prefix differs from the one with none, which is
  // named "file.bin".
  const std::tuple<std::string, Text, Text, std::string> cases[] = {
      {"q7dk2m9x4tzb8nw1hc6rvp3gj0sfa5ye", "zentile_", ".png",
       "/media/q/7/d/k/2/q7dk2m9x4tzb8nw1hc6rvp3gj0sfa5ye/zentile_q7dk2m9x4tzb8nw1hc6rvp3gj0sfa5ye.png"},
      {"q7dk2m9x4tzb8nw1hc6rvp3gj0sfa5ye", none, none, "/media/q/7/d/k/2/q7dk2m9x4tzb8nw1hc6rvp3gj0sfa5ye/file.bin"},
      {"m4xk7z", "", none, "/media/m/4/x/k/7/m4xk7z/m4xk7z"},
      {"m4xk7", none, ".png", "/media/m/4/x/k/m4xk7/m4xk7.png"},
      {"m4", none, ".png", "/media/m/m4/m4.png"},
      {"a", none, ".png", "/media/a/a.png"},
      {"", none, ".png", "/media//.png"},
  };
  for (const auto& [hash, prefix, suffix, expected] : cases) {
    auto path = MediaFileBucketPath::from_object_hash(hash, prefix, suffix);
    EXPECT_EQ(path.full_object_path(), expected);
    // The parts must come back unchanged, since they are what the database keeps.
    EXPECT_EQ(std::tie(path.object_hash, path.maybe_prefix, path.maybe_suffix), std::tie(hash, prefix, suffix));
  }
  EXPECT_EQ(VoiceConversionResultOriginalFilePath::from_object_hash("m4xk7za").full_object_path(),
            "/voice_conversion/m/4/x/k/7/m4xk7za/murmela_m4xk7za.wav");
}

// The values are random, so this checks their form and their relation to each other instead of
// fixed texts.
TEST(BucketPaths, EveryNewFileHasItsOwnHash) {
  auto path = MediaFileBucketPath::generate_new("upload_", ".mp4");
  EXPECT_EQ(path.object_hash.size(), 32);
  EXPECT_EQ(path.object_hash.find_first_not_of(crockford_lower), std::string::npos);
  // Calculating the path again from the stored parts must give an equal object, with the same
  // directory and file name.
  EXPECT_EQ(path, MediaFileBucketPath::from_object_hash(path.object_hash, "upload_", ".mp4"));
  // The same prefix and suffix must still give another hash, or two uploads would share a path.
  EXPECT_NE(path.object_hash, MediaFileBucketPath::generate_new("upload_", ".mp4").object_hash);

  auto upload = MediaUploadOriginalFilePath::generate_new();
  // The levels in between depend on the random hash, so only the root and the last folder are
  // compared.
  EXPECT_TRUE(upload.directory.starts_with("/media_upload/") && upload.directory.ends_with("/" + upload.object_hash));
  EXPECT_EQ(upload.file_name, "original_upload.bin");
}

}  // namespace bucket_paths
