#pragma once
// Errors here don't name the path, for the reports do: "Permission denied (os error 13)".
#include <filesystem>
#include <vector>

#include "lib/result/result.h"

Result<std::string> read_video(const std::filesystem::path& file);
// The .mp4 files directly in the folder, by name.
Result<std::vector<std::filesystem::path>> list_videos(const std::filesystem::path& directory);
