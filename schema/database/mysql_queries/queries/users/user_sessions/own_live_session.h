#pragma once
#include <string_view>

namespace mysql_queries {

// Selects a live session as a RedeemedSessionRecord. Append a condition on the session `s`. Leaves out banned users,
// and sessions that staff opened in the user's name.
constexpr std::string_view select_own_live_session = R"(
      SELECT
        s.id,
        s.token,
        s.user_token,
        u.username
      FROM user_sessions AS s
      JOIN users AS u ON u.token = s.user_token
      WHERE s.deleted_at IS NULL
        AND s.expires_at > NOW()
        AND s.maybe_impersonation_user_token IS NULL
        AND u.is_banned = FALSE
        AND u.user_deleted_at IS NULL
        AND u.mod_deleted_at IS NULL
        AND )";

}  // namespace mysql_queries
