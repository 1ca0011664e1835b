#pragma once
#include <filesystem>

// Returns the folder for all temporary files and directories: TEMP_DIR, or else TMPDIR, or else /tmp.
std::filesystem::path temporary_folder();
