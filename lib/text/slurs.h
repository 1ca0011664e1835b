#pragma once
#include <string_view>

// Returns true if the text contains a banned word. Only whole words count, and accents and case are ignored.
bool contains_slurs(std::string_view text);
