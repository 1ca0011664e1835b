#pragma once
#include <cstddef>
#include <string_view>

namespace json {

// Returns how many bytes write_string() writes for the text, without the quotes around it. A control character may take
// six.
size_t escaped_size(std::string_view text);
// Returns the longest beginning of the text whose escaped_size() is at most `bytes`.
std::string_view truncate_to_escaped_size(std::string_view text, size_t bytes);

}  // namespace json
