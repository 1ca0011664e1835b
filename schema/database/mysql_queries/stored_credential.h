#pragma once
#include <string>
#include <string_view>

namespace mysql_queries {

// Returns the form in which the database stores API keys, the secrets of MCP sessions, impersonation secrets and
// password reset tokens: the SHA-256 digest in lower-case hex. To look one up, bind this form of the text that the
// client presented.
std::string stored_credential(std::string_view secret);

}  // namespace mysql_queries
