#pragma once
#include <optional>
#include <string>
#include <string_view>

// Write two digits per byte.
std::string to_hex(std::string_view bytes);
std::string to_upper_hex(std::string_view bytes);
// Accepts upper and lower case. Returns nullopt unless the text consists of pairs of digits.
std::optional<std::string> from_hex(std::string_view text);
