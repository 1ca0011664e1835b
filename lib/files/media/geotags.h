#pragma once
// Removes from photos and recordings what phones add without showing it: where they were made, the short films in
// "motion photos", and what was cut off a screenshot.
#include <filesystem>

#include "lib/result/result.h"

// Overwrites these and keeps everything else, such as the orientation and the title. Only a voice recording loses its
// title if the phone may have named it after the street. The file keeps its length, so that all offsets in it stay
// valid. Files without any of this, and files of other types, don't change.
Result<void> remove_geotags_from_file(const std::filesystem::path& file);
void remove_geotags_from_bytes(std::span<char> file);  // the same for a file in memory
