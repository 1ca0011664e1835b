#pragma once
#include <string>
#include <string_view>

bool is_utf8(std::string_view text);
size_t count_characters(std::string_view text);
// Replaces invalid UTF-8 with the replacement character.
std::string to_valid_utf8(std::string_view text);
