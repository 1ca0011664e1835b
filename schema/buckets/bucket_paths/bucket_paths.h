#pragma once
// Where stored files lie in the public bucket. The database keeps only a random hash and what stands before and after
// it in the file's name; the path is made from them anew, so these rules can't change without losing files.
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

// Of the table media_files.
struct MediaFileBucketPath : ObjectPath {
  std::optional<std::string> maybe_prefix;  // "upload_"
  std::optional<std::string> maybe_suffix;  // ".png"

  static MediaFileBucketPath generate_new(std::optional<std::string> maybe_prefix,
                                          std::optional<std::string> maybe_suffix);
  static MediaFileBucketPath from_object_hash(std::string_view hash, std::optional<std::string> maybe_prefix,
                                              std::optional<std::string> maybe_suffix);
  bool operator==(const MediaFileBucketPath&) const = default;
};

// Of the older table media_uploads.
struct MediaUploadOriginalFilePath : ObjectPath {
  static MediaUploadOriginalFilePath generate_new();
};

// Of results that nothing makes any more.
struct VoiceConversionResultOriginalFilePath : ObjectPath {
  static VoiceConversionResultOriginalFilePath from_object_hash(std::string_view hash);
};

}  // namespace bucket_paths
