#pragma once
#include <string>
#include <string_view>

namespace mysql_queries {

// What the database keeps of an API key, an MCP session's secrets or an impersonation secret: the SHA-256 digest in
// lower-case hex. Whoever looks one up binds this form of the text that was presented.
std::string stored_credential(std::string_view secret);

}  // namespace mysql_queries
