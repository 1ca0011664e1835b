#pragma once
#include <string>
#include <utility>
#include <vector>

// A zip archive of these names and contents, not compressed. Names that end in a slash are folders.
std::string make_zip(const std::vector<std::pair<std::string, std::string>>& files);
