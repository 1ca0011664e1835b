#pragma once
#include <string>
#include <string_view>

// ASCII, which is all that the voice models know: symbols are replaced or spelled out where we know how, and the rest
// vanishes, whole scripts included.
std::string clean_symbols(std::string_view text);
