#pragma once
#include <filesystem>
#include <string>

#include "lib/result/result.h"

namespace filesys {

Result<std::string> file_read_bytes(const std::filesystem::path& path);
Result<std::string> file_read_start(const std::filesystem::path& path, size_t bytes);  // or less if the file is shorter
Result<uint64_t> file_size(const std::filesystem::path& path);                         // of a regular file only
std::string path_to_string(const std::filesystem::path& path);                         // replaces invalid UTF-8

Result<void> file_write_bytes(const std::filesystem::path& path, std::string_view bytes);  // replaces the content

Result<void> create_directories(const std::filesystem::path& path);  // also the parents; succeeds if they exist

// These follow symbolic links.
Result<void> check_directory_exists(const std::filesystem::path& path);
Result<void> check_file_exists(const std::filesystem::path& path);

// Delete a temporary file or directory. A failure is only logged, so that it doesn't affect the caller.
void safe_delete_file(const std::filesystem::path& path);
void safe_delete_directory(const std::filesystem::path& path);

}  // namespace filesys
