#pragma once
#include <filesystem>

#include "lib/result/result.h"

// Maps a file into memory, so that its bytes can be searched without copying them. The file must not become shorter
// while it is mapped. Reading the bytes may wait for the disk, so do that in runtime::offload.
class MappedFile {
 public:
  static Result<MappedFile> open(const std::filesystem::path& path);  // fails if the file is empty
  MappedFile(MappedFile&& other) noexcept : bytes_(std::exchange(other.bytes_, {})) {}
  ~MappedFile();

  std::string_view bytes() const { return bytes_; }

 private:
  explicit MappedFile(std::string_view bytes) : bytes_(bytes) {}
  std::string_view bytes_;
};
