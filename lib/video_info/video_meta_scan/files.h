#pragma once
// The errors of these functions don't contain the path, because the reports add it: "Permission denied (os error 13)".
#include <filesystem>
#include <vector>

#include "lib/result/result.h"

Result<std::string> read_video(const std::filesystem::path& file);
// Returns the .mp4 files directly in the folder, sorted by name.
Result<std::vector<std::filesystem::path>> list_videos(const std::filesystem::path& directory);
