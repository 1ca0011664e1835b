#pragma once
#include <filesystem>

// Where all temporary files and directories go: TEMP_DIR, else TMPDIR, else /tmp.
std::filesystem::path temporary_folder();
