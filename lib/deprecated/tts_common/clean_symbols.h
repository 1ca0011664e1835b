#pragma once
#include <string>
#include <string_view>

// Converts the text to ASCII, because the voice models know nothing else. Symbols that have a replacement are replaced
// or spelled out. All others are removed, even if that removes the whole text, as for Japanese.
std::string clean_symbols(std::string_view text);
