#pragma once
// Removes from photos and films where they were taken. Phones write that into their files.
#include <filesystem>

#include "lib/result/result.h"

// Overwrites the place and keeps everything else, such as the orientation and the title. The file keeps its length, so
// that all offsets in it stay valid. Files without a place, and files of other types, don't change.
Result<void> remove_geotags_from_file(const std::filesystem::path& file);
void remove_geotags_from_bytes(std::span<char> file);  // the same for a file in memory
