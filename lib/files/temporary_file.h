#pragma once
#include <filesystem>

#include "lib/result/result.h"
#include "lib/runtime/usage_by_address.h"

// The bytes that are written to such files, by address.
runtime::UsageByAddress& bytes_in_temporary_files();

// A file without a name of its own, so that nothing of it stays behind however this program ends.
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
  // For what others write under its path: so much it is by now.
  void report_size(uint64_t bytes) { bytes_.set(bytes); }
  // Whether others still find room beside all that its address has in such files.
  bool leaves_room_for_others() const;

  // Under which this program and those that it starts can open it while this object lives. It can't be renamed.
  const std::filesystem::path& path() const { return path_; }

 private:
  explicit TemporaryFile(int descriptor);
  int descriptor_;
  std::filesystem::path path_;
  runtime::UsageByAddress::Entry bytes_;
};
