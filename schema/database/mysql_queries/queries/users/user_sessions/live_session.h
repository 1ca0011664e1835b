#pragma once
#include <string_view>

namespace mysql_queries {

// The condition on user_sessions that finds a live session by its token. If staff opened the session in the user's
// name, it ends when that person may no longer open such sessions, because they are banned, deleted or no longer staff
// as is_moderator() in the server's guards.h defines it.
constexpr std::string_view live_session_with_token = R"(user_sessions.token = ?
        AND user_sessions.deleted_at IS NULL
        AND user_sessions.expires_at > NOW()
        AND (user_sessions.maybe_impersonation_user_token IS NULL OR (
          SELECT staff.user_role_slug = 'admin' OR staff_role.can_ban_users
          FROM users AS staff
          LEFT OUTER JOIN user_roles AS staff_role ON staff_role.slug = staff.user_role_slug
          WHERE staff.token = user_sessions.maybe_impersonation_user_token
            AND staff.is_banned = FALSE
            AND staff.user_deleted_at IS NULL
            AND staff.mod_deleted_at IS NULL
        ) IS TRUE))";

}  // namespace mysql_queries
