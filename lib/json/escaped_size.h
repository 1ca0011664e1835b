#pragma once
#include <cstddef>
#include <string_view>

namespace json {

// In the bytes that write_string() makes of a text, without the quotes around it: a control character has six.
size_t escaped_size(std::string_view text);
// As much of a text as fits into so many of them.
std::string_view truncate_to_escaped_size(std::string_view text, size_t bytes);

}  // namespace json
