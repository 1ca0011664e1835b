#pragma once
#include <filesystem>

#include "lib/result/result.h"

// A file with a name that nobody else has, removed with this object.
class TemporaryFile {
 public:
  static Result<TemporaryFile> create(std::string_view content = {});
  TemporaryFile(TemporaryFile&& other) noexcept : path_(std::exchange(other.path_, {})) {}
  TemporaryFile& operator=(TemporaryFile&& other) noexcept { return std::swap(path_, other.path_), *this; }
  ~TemporaryFile();

  const std::filesystem::path& path() const { return path_; }

 private:
  explicit TemporaryFile(std::filesystem::path path) : path_(std::move(path)) {}
  std::filesystem::path path_;
};
