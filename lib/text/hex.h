#pragma once
#include <string>
#include <string_view>

// Two digits a byte.
std::string to_hex(std::string_view bytes);
std::string to_upper_hex(std::string_view bytes);
