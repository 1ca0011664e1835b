#pragma once
#include <filesystem>
#include <string>

#include "lib/result/result.h"

namespace filesys {

Result<std::string> file_read_bytes(const std::filesystem::path& path);
Result<std::string> file_read_start(const std::filesystem::path& path, size_t bytes);  // or less, if there isn't more
Result<uint64_t> file_size(const std::filesystem::path& path);                         // of a regular file only
std::string path_to_string(const std::filesystem::path& path);                         // what isn't UTF-8 is replaced

Result<void> file_write_bytes(const std::filesystem::path& path, std::string_view bytes);  // in place of what it holds

// Links are followed.
Result<void> check_directory_exists(const std::filesystem::path& path);
Result<void> check_file_exists(const std::filesystem::path& path);

// For temporary ones, whose deletion must not fail the work: how it went is only logged.
void safe_delete_file(const std::filesystem::path& path);
void safe_delete_directory(const std::filesystem::path& path);

}  // namespace filesys
