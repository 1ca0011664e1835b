#pragma once
#include <filesystem>

#include "lib/result/result.h"

// A file as bytes to search in, without a copy in memory. Nobody may shorten it meanwhile. Reading them may wait for
// the disk: do it in runtime::offload.
class MappedFile {
 public:
  static Result<MappedFile> open(const std::filesystem::path& path);  // fails for an empty one
  MappedFile(MappedFile&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
  ~MappedFile();

  std::string_view bytes() const { return bytes_; }

 private:
  explicit MappedFile(std::string_view bytes) : bytes_(bytes) {}
  std::string_view bytes_;
};
