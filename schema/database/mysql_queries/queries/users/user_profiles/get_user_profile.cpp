/*
 * Loads a profile by username or by token with the same SELECT, which differs only in its
 * condition. The two result types pick different moderator fields from its columns. A missing or
 * deleted user gives nullopt, while a failed query is logged as a warning and returned as an
 * error.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"

namespace mysql_queries {

// is_banned is selected twice, for the profile and for the moderator fields.
static std::string select_where(std::string_view condition) {
  // The condition becomes part of the SQL text, so it must be a constant with a placeholder, and
  // the value must be bound separately. An account counts as deleted if either the user or a
  // moderator has deleted it.
  return fmt::format(R"(
      SELECT
        users.token AS user_token,
        users.username,
        users.display_name,
        users.email_gravatar_hash,
        users.profile_markdown,
        users.profile_rendered_html,
        users.user_role_slug,
        users.disable_gravatar,
        users.is_banned,
        users.discord_username,
        users.twitch_username,
        users.twitter_username,
        users.patreon_username,
        users.github_username,
        users.cashapp_username,
        users.website_url,
        users.preferred_tts_result_visibility,
        users.preferred_w2l_result_visibility,
        users.created_at,
        users.is_banned,
        users.email_address,
        users.maybe_mod_comments,
        users.maybe_mod_user_token,
        users.maybe_feature_flags
      FROM users
      WHERE {}
        AND users.user_deleted_at IS NULL
        AND users.mod_deleted_at IS NULL)",
                     condition);
}

namespace {

// Receives the moderator fields as a plain record, because the query always supplies them. In
// UserProfileResult they can be absent, so that they can be removed before the profile is shown.
struct UserProfileRow {
  PublicUserProfile profile;
  DateTime created_at;
  UserProfileModeratorFields moderator_fields;
};

}  // namespace

Result<std::optional<UserProfileResult>, DatabaseError> get_user_profile_by_username(Transactor db,
                                                                                     std::string_view username) {
  auto row = TRY(log_failure(LogLevel::Warn, "User profile query error",
                             db.fetch_optional<UserProfileRow>(select_where("users.username = ?"), username)));
  if (!row) return std::nullopt;
  return UserProfileResult{std::move(row->profile), row->created_at, std::move(row->moderator_fields)};
}

Result<std::optional<UserProfileByToken>, DatabaseError> get_user_profile_by_token(Transactor db,
                                                                                   const UserToken& user) {
  // This type can be read without an intermediate row, since its moderator fields are not
  // optional. It has no member for the e-mail address, so that column is left out of the result.
  return log_failure(LogLevel::Warn, "User profile query error",
                     db.fetch_optional<UserProfileByToken>(select_where("users.token = ?"), user));
}

}  // namespace mysql_queries
