#pragma once
#include "lib/result/result.h"

// A row for each video of the folder, and how many there are of each kind. A video that can't be read is a row too.
Result<std::string> run_directory(const std::string& directory, bool truncate_names);
