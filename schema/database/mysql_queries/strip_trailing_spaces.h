#pragma once
#include <string>
#include <string_view>

namespace mysql_queries {

// The database ignores blanks at the end of a text: it finds the row "m_1" by "m_1 " too. So a token from a request is
// neither compared, nor made a key, nor stored as it came: this is what stands in the row.
inline std::string strip_trailing_spaces(std::string_view token) {
  return std::string(token.substr(0, token.find_last_not_of(' ') + 1));
}

}  // namespace mysql_queries
