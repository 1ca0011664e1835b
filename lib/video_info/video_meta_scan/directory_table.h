#pragma once
#include "lib/result/result.h"

// Returns a table with a row for each video in the folder, and how many there are of each kind. A video that can't be
// read has a row, too.
Result<std::string> run_directory(const std::string& directory, bool truncate_names);
