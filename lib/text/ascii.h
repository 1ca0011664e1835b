#pragma once
#include <optional>
#include <string_view>

// One or two ASCII letters for a Latin letter with a mark, a ligature or a look-alike: "AE" for Æ.
std::optional<std::string_view> latin_to_ascii(char32_t character);
