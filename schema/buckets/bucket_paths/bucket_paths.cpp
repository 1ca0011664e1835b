/*
 * Calculates where a stored file lies from its hash. Each type adds its own root and file name to
 * the same directory rule, and the hash is kept beside them so that it can be stored. Generating a
 * path only draws a random hash and then follows the rule for a known one, so a new path and one
 * calculated later agree.
 */
#include "schema/buckets/bucket_paths/bucket_paths.h"

#include "lib/random/random.h"
#include "schema/buckets/bucket_paths/hashed_levels.h"

namespace bucket_paths {

static constexpr size_t hash_length = 32;
// An upper limit: the last character never becomes a level, so "m4xk7" has four levels and "a" has
// none.
static constexpr size_t most_levels = 5;

// "/media/q/7/d/k/2/q7dk2m"
static std::string hashed_directory(std::string_view root, std::string_view hash) {
  // The whole hash follows the levels as a folder of its own, so each file has a separate
  // directory.
  return fmt::format("/{}/{}{}", root, hashed_levels(hash, most_levels), hash);
}

static ObjectPath object_path(std::string_view root, std::string_view hash, std::string file_name) {
  return {std::string(hash), hashed_directory(root, hash), std::move(file_name)};
}

MediaFileBucketPath MediaFileBucketPath::generate_new(std::optional<std::string> maybe_prefix,
                                                      std::optional<std::string> maybe_suffix) {
  // The caller must store the hash, prefix and suffix, because the path can't be found again
  // without them.
  return from_object_hash(crockford_entropy_lower(hash_length), std::move(maybe_prefix), std::move(maybe_suffix));
}

MediaFileBucketPath MediaFileBucketPath::from_object_hash(std::string_view hash,
                                                          std::optional<std::string> maybe_prefix,
                                                          std::optional<std::string> maybe_suffix) {
  // What counts is whether a part is present, not whether it has text: an empty prefix gives the
  // bare hash as the name, and only two missing parts give "file.bin". The name is built before
  // the return below moves both parts away.
  auto file_name = maybe_prefix || maybe_suffix
                       ? fmt::format("{}{}{}", maybe_prefix.value_or(""), hash, maybe_suffix.value_or(""))
                       : "file.bin";
  return {object_path("media", hash, std::move(file_name)), std::move(maybe_prefix), std::move(maybe_suffix)};
}

// The file name is fixed, so the hash alone is enough to find the file again.
MediaUploadOriginalFilePath MediaUploadOriginalFilePath::generate_new() {
  return {object_path("media_upload", crockford_entropy_lower(hash_length), "original_upload.bin")};
}

VoiceConversionResultOriginalFilePath VoiceConversionResultOriginalFilePath::from_object_hash(std::string_view hash) {
  return {object_path("voice_conversion", hash, fmt::format("murmela_{}.wav", hash))};
}

}  // namespace bucket_paths
