#pragma once
#include <filesystem>
#include <string_view>

#include "lib/result/result.h"

// A new temporary directory. The destructor removes it with everything in it.
class ScopedTempDir {
 public:
  ScopedTempDir(ScopedTempDir&& other) noexcept : path_(std::exchange(other.path_, {})) {}
  ScopedTempDir& operator=(ScopedTempDir&& other) noexcept { return std::swap(path_, other.path_), *this; }
  ~ScopedTempDir();

  const std::filesystem::path& path() const { return path_; }

 private:
  friend class ScopedTempDirCreator;
  explicit ScopedTempDir(std::filesystem::path path) : path_(std::move(path)) {}
  std::filesystem::path path_;
};

class ScopedTempDirCreator {
 public:
  explicit ScopedTempDirCreator(std::filesystem::path base) : base_(std::move(base)) {}
  static ScopedTempDirCreator auto_setup();  // in TEMP_DIR, or else TMPDIR, or else /tmp

  // Creates a directory with a name such as PREFIX.aB3dE6gH9jK2, or aB3dE6gH9jK2 if the prefix is empty.
  Result<ScopedTempDir> new_tempdir(std::string_view prefix) const;

 private:
  std::filesystem::path base_;
};
