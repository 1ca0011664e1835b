#pragma once
#include <filesystem>

#include "lib/result/result.h"
#include "lib/runtime/usage_by_address.h"

// Counts the bytes in all TemporaryFiles, by client address.
runtime::UsageByAddress& bytes_in_temporary_files();

// A temporary file that has no name in its folder, so that it disappears however this program ends.
class TemporaryFile {
 public:
  static Result<TemporaryFile> create(std::string_view content = {});
  TemporaryFile(TemporaryFile&& other) noexcept
      : descriptor_(std::exchange(other.descriptor_, -1)),
        path_(std::exchange(other.path_, {})),
        bytes_(std::move(other.bytes_)) {}
  TemporaryFile& operator=(TemporaryFile&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    std::swap(path_, other.path_);
    std::swap(bytes_, other.bytes_);
    return *this;
  }
  ~TemporaryFile();

  Result<void> append(std::string_view content);
  // Call this when something other than append() has written to path(), so that the file's new size is counted.
  void report_size(uint64_t bytes) { bytes_.set(bytes); }
  // Returns false if the temporary files of this client address take up too much of the disk.
  bool leaves_room_for_others() const;

  // Returns a path with which this program and its child processes can open the file while this object exists. The file
  // can't be renamed.
  const std::filesystem::path& path() const { return path_; }

 private:
  explicit TemporaryFile(int descriptor);
  int descriptor_;
  std::filesystem::path path_;
  runtime::UsageByAddress::Entry bytes_;
};
