#pragma once
#include <optional>
#include <string_view>

// Returns one or two ASCII letters for a Latin letter with an accent, a ligature or a look-alike, such as "AE" for Æ.
std::optional<std::string_view> latin_to_ascii(char32_t character);
