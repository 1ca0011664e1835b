#pragma once
#include <filesystem>
#include <string>

#include "lib/result/result.h"

namespace filesys {

Result<std::string> file_read_bytes(const std::filesystem::path& path);
Result<std::string> file_read_start(const std::filesystem::path& path, size_t bytes);  // or less, if there isn't more
Result<uint64_t> file_size(const std::filesystem::path& path);                         // of a regular file only
std::string path_to_string(const std::filesystem::path& path);                         // what isn't UTF-8 is replaced

}  // namespace filesys
