#pragma once
#include <string_view>

namespace mysql_queries {

// SQL for the time at which a row of mcp_sessions ended. A session ends when it is deleted itself, or when the API key
// that opened it is revoked. NULL if neither has happened.
constexpr std::string_view mcp_session_ended_at = R"(COALESCE(maybe_deleted_at, (
          SELECT api_keys.maybe_deleted_at FROM api_keys WHERE api_keys.token = maybe_api_key_token)))";

}  // namespace mysql_queries
