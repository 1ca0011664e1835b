/*
 * Loads the full record of a signed-in user, either through a session token or directly by user
 * token. Both lookups use the text from select_session_user, so they return the same columns and
 * leave out deleted accounts in the same way. can_access_studio then works on the loaded record
 * without a query.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/public/user_session_feature_flags.h"

namespace mysql_queries {

// `tables` includes the table users, and `condition` has one placeholder.
static std::string select_session_user(std::string_view tables, std::string_view condition,
                                       std::string_view is_impersonated) {
  // The arguments fill the braces in the order of the SQL, which differs from the order of the
  // parameters. The outer join keeps a user whose role has no row in user_roles, and that user
  // gets no permissions. Banned users are kept too, since only the two deletion columns are
  // checked.
  return fmt::format(R"(
      SELECT
        users.token AS user_token,
        users.username,
        users.display_name,
        users.email_address,
        users.email_gravatar_hash,
        users.email_confirmed,
        users.email_confirmed_by_google,
        users.email_is_synthetic,
        users.is_without_password,
        users.username_is_not_customized,
        users.maybe_stripe_customer_id,
        users.maybe_loyalty_program_key,
        users.disable_gravatar,
        users.auto_play_audio_preference,
        users.preferred_tts_result_visibility,
        users.preferred_w2l_result_visibility,
        users.auto_play_video_preference,
        users.maybe_feature_flags,
        users.can_access_studio,
        users.user_role_slug,
        users.is_banned,
        {} AS is_impersonated,
        {}
      FROM {}
      LEFT OUTER JOIN user_roles ON users.user_role_slug = user_roles.slug
      WHERE {}
        AND users.user_deleted_at IS NULL
        AND users.mod_deleted_at IS NULL)",
                     is_impersonated, role_permission_columns(), tables, condition);
}

Result<std::optional<SessionUserRecord>, DatabaseError> get_user_session_by_token(Transactor db,
                                                                                  std::string_view session_token) {
  // The text is the same for every call, so it is built once. The token is bound separately each
  // time.
  static const std::string statement =
      select_session_user("user_sessions JOIN users ON users.token = user_sessions.user_token", live_session_with_token,
                          "user_sessions.maybe_impersonation_user_token IS NOT NULL");
  auto user = db.fetch_optional<SessionUserRecord>(statement, session_token);
  // There are two ways to have no user. Here the query itself failed, while below it worked but
  // found no live session. Both results go to the caller unchanged, and only the log tells them
  // apart in words.
  if (!user) log_warn("Session query error: {}", debug(user.error()));
  // Logs only part of the token. With all of it, a reader of the log could sign in if the account is ever restored.
  else if (!*user) log_warn("Valid cookie; invalid session: {}...", session_token.substr(0, 12));
  return user;
}

Result<std::optional<SessionUserRecord>, DatabaseError> get_session_user(Transactor db, const UserToken& user) {
  // No session is involved, so is_impersonated is always false here, and the caller must have
  // established who the user is.
  static const std::string statement = select_session_user("users", "users.token = ?", "FALSE");
  return db.fetch_optional<SessionUserRecord>(statement, user);
}

bool can_access_studio(const SessionUserRecord& user) {
  // The setting is enough by itself. The flags can only add access, so a user with the setting
  // gets in whatever the flags say.
  if (user.can_access_studio) return true;
  return UserSessionFeatureFlags::from_optional_str(user.maybe_feature_flags).has_flag(UserFeatureFlag::Studio);
}

}  // namespace mysql_queries
