#pragma once
#include <string_view>

namespace mysql_queries {

// The condition on user_sessions that finds a live session by its token. If staff opened the session in the user's
// name, it ends when that staff member is banned.
constexpr std::string_view live_session_with_token = R"(user_sessions.token = ?
        AND user_sessions.deleted_at IS NULL
        AND user_sessions.expires_at > NOW()
        AND (user_sessions.maybe_impersonation_user_token IS NULL OR (
          SELECT staff.is_banned FROM users AS staff WHERE staff.token = user_sessions.maybe_impersonation_user_token
        ) IS NOT TRUE))";

}  // namespace mysql_queries
