#pragma once
#include <string_view>

namespace mysql_queries {

// When a row of mcp_sessions was ended: by somebody, or with the API key that had opened it.
constexpr std::string_view mcp_session_ended_at = R"(COALESCE(maybe_deleted_at, (
          SELECT api_keys.maybe_deleted_at FROM api_keys WHERE api_keys.token = maybe_api_key_token)))";

}  // namespace mysql_queries
