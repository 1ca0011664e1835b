/*
 * The access checks decide from the user record and flags they are given, without a query.
 * Enrolment works on the database instead: it merges two features into the user's stored flags and
 * opens the studio column in the same transaction. The overload for a pool opens that transaction
 * itself, and skips it if the caller already knows of both features.
 */
#include "service/web/lumora_web/http_server/session/user_features.h"

#include "schema/database/mysql_queries/queries/users/user/users.h"

using enum UserFeatureFlag;

bool allowed_explore_media_access(const std::optional<SessionUserRecord>& user) {
  return user && UserSessionFeatureFlags::from_optional_str(user->maybe_feature_flags).has_flag(ExploreMedia);
}

bool allowed_studio_access(const StaticFeatureFlags& flags, const std::optional<SessionUserRecord>& user) {
  // With the switch off the user isn't looked at, so even a visitor without a session gets in.
  return !flags.force_session_studio_flag || (user && can_access_studio(*user));
}

bool allowed_video_style_transfer_access(const StaticFeatureFlags& flags,
                                         const std::optional<UserSessionExtended>& user) {
  return !flags.force_session_vst_flag || (user && user->feature_flags.has_flag(VideoStyleTransfer));
}

Result<void> enroll_in_studio(mysql::Transaction& transaction, std::string_view ip_address, const UserToken& user) {
  // The whole text of flags is written back below. Without the lock, a flag that another
  // transaction adds in between would be lost.
  auto features =
      UserSessionFeatureFlags::from_optional_str(TRY(mysql_queries::lock_user_feature_flags(transaction, user)));
  features.flags.insert({Studio, VideoStyleTransfer});
  TRY(mysql_queries::set_user_feature_flags(transaction, {.user_token = user,
                                                          .maybe_feature_flags = features.maybe_serialize_string(),
                                                          .actor_ip_address = std::string(ip_address)}));
  // Studio access is kept in this column as well as in the flags, so both must change together.
  TRY(mysql_queries::set_can_access_studio(transaction, user, true));
  return {};
}

Result<void> enroll_in_studio(const mysql::Pool& mysql, std::string_view ip_address, const UserToken& user,
                              const UserSessionFeatureFlags& known_features) {
  // One of the two isn't enough: a user known to have just Studio still goes through the
  // transaction.
  if (known_features.has_flag(Studio) && known_features.has_flag(VideoStyleTransfer)) return {};
  return mysql.transaction(
      [&](mysql::Transaction& transaction) { return enroll_in_studio(transaction, ip_address, user); });
}
