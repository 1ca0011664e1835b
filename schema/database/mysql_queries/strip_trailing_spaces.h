#pragma once
#include <string>
#include <string_view>

namespace mysql_queries {

// Removes trailing blanks, so that a token from a request equals the one in the database. MySQL ignores these blanks
// when it compares texts, so "m_1 " finds the row "m_1", too. Call this before you compare such a token, use it as a
// key or store it.
inline std::string strip_trailing_spaces(std::string_view token) {
  return std::string(token.substr(0, token.find_last_not_of(' ') + 1));
}

}  // namespace mysql_queries
