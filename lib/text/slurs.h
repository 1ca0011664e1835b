#pragma once
#include <string_view>

// Whether a whole word of the text, with or without accents and capitals, is banned.
bool contains_slurs(std::string_view text);
