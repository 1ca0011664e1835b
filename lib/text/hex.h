#pragma once
#include <optional>
#include <string>
#include <string_view>

// Two digits a byte.
std::string to_hex(std::string_view bytes);
std::string to_upper_hex(std::string_view bytes);
// In either letter case; none for anything but pairs of digits.
std::optional<std::string> from_hex(std::string_view text);
