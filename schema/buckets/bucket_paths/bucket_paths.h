#pragma once
// The paths of stored files in the public bucket. The database stores only a random hash, and the prefix and suffix of
// the file name. The path is calculated from them each time. So never change these rules, because existing files could
// no longer be found.
#include <optional>
#include <string>
#include <string_view>

namespace bucket_paths {

struct ObjectPath {
  std::string object_hash;
  std::string directory;  // "/media/q/7/d/k/2/q7dk2…"
  std::string file_name;

  std::string full_object_path() const { return directory + "/" + file_name; }
  bool operator==(const ObjectPath&) const = default;
};

// A file of the table media_files.
struct MediaFileBucketPath : ObjectPath {
  std::optional<std::string> maybe_prefix;  // "upload_"
  std::optional<std::string> maybe_suffix;  // ".png"

  static MediaFileBucketPath generate_new(std::optional<std::string> maybe_prefix,
                                          std::optional<std::string> maybe_suffix);
  static MediaFileBucketPath from_object_hash(std::string_view hash, std::optional<std::string> maybe_prefix,
                                              std::optional<std::string> maybe_suffix);
  bool operator==(const MediaFileBucketPath&) const = default;
};

// A file of the older table media_uploads.
struct MediaUploadOriginalFilePath : ObjectPath {
  static MediaUploadOriginalFilePath generate_new();
};

// A voice conversion result. New ones are no longer created.
struct VoiceConversionResultOriginalFilePath : ObjectPath {
  static VoiceConversionResultOriginalFilePath from_object_hash(std::string_view hash);
};

}  // namespace bucket_paths
