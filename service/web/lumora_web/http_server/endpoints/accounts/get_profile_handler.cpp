/*
 * Serves a user's profile and badges to guests and signed-in users, with a Redis cache in front of
 * MySQL. The session is looked up first, because it decides whether a cached record will do and
 * which parts of it are shown. The cached record is complete, including the moderator fields, so
 * the ban check and the filtering in `describe` must run for each request, after the record has
 * been loaded. Cache entries expire after 60 seconds, and nothing here deletes them earlier.
 */
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/json/read_back.h"
#include "lib/log/log.h"
#include "lib/multi_benchmarking_timer/multi_benchmarking_timer.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user_badges/user_badges.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::UserBadgeForList, mysql_queries::UserProfileResult;

namespace {

// Goes to Redis as JSON and is read back from it. After a change to these types, entries of the
// old shape can remain for up to a minute. It holds moderator fields, so it must reach clients
// only through `describe`.
struct RedisCacheData {
  UserProfileResult user_profile;
  std::vector<UserBadgeForList> badges;
};

struct ProfileModeratorFields {
  bool is_banned;
  std::optional<std::string> maybe_mod_comments, maybe_mod_user_token;
  std::vector<UserFeatureFlag> maybe_feature_flags;
};

// The record as clients see it. Some values appear twice, in `core_info` and at the top level, and
// `describe` fills both from the same source.
struct UserProfileRecordForResponse {
  UserToken user_token;
  UserDetailsLight core_info;
  std::string username, display_name, email_gravatar_hash;
  uint8_t default_avatar_index, default_avatar_color_index;
  std::string profile_markdown, profile_rendered_html, user_role_slug;
  bool disable_gravatar;
  Visibility preferred_tts_result_visibility, preferred_w2l_result_visibility;
  std::optional<std::string> discord_username, twitch_username, twitter_username, patreon_username, github_username,
      cashapp_username, website_url;
  std::vector<UserBadgeForList> badges;
  DateTime created_at;
  // Stays empty unless the caller may ban users.
  std::optional<ProfileModeratorFields> maybe_moderator_fields;
};

struct ProfileSuccessResponse {
  bool success = true;
  UserProfileRecordForResponse user;
};

// The cache is optional: a failed command is treated like a missing entry, and the caller then
// turns to the database instead of failing the request.
std::optional<RedisCacheData> try_get_user_from_redis_cache(const redis::Pool& redis, const std::string& key) {
  auto reply = redis.command("GET", key);
  auto cached = reply ? std::move(*reply).text() : std::nullopt;
  auto data = json::read_back<RedisCacheData>(cached.value_or(""));
  if (data) log_warn("User pulled from Redis cache key: {}", key);
  return data;
}

// Returns whether the caller may edit the profile or ban its user. Each of their changes sends back all values that
// they were shown, so they must get the current ones, not the cached ones.
bool may_change(const std::optional<SessionUserRecord>& caller, std::string_view username) {
  // Guests have no record and get false. The owner is recognized regardless of ASCII case, so the
  // user "foo" also gets current values when asking for "Foo".
  return caller && (caller->permissions.can_edit_other_users_profiles || caller->permissions.can_ban_users ||
                    to_ascii_lower(caller->username) == to_ascii_lower(username));
}

Result<RedisCacheData, CommonWebError> read_profile(const mysql::Pool& mysql, const std::string& username,
                                                    MultiBenchmarkingTimer& timer) {
  auto profile =
      timer.time_section("profile query", [&] { return mysql_queries::get_user_profile_by_username(mysql, username); });
  // A failed query is an error, whereas an empty result of a working query means that there is no
  // such user. In both cases the caller returns before it writes to the cache, so misses aren't
  // cached.
  if (!profile) {
    log_error("User profile query error: {}", debug(profile.error()));
    return fail(CommonWebError(profile.error()));
  }
  if (!*profile) return fail(CommonWebError::NotFound);
  auto badges = timer.time_section(
      "badges query", [&] { return mysql_queries::list_user_badges(mysql, (*profile)->profile.user_token); });
  // The badges are an extra. If their query fails, the profile is still served, with an empty
  // list.
  if (!badges) log_warn("Error querying badges: {}", debug(badges.error()));
  // The first star unwraps the result, the second the optional. The profile is moved out here, so
  // the badges query, which needs its token, has to come before.
  return RedisCacheData{**std::move(profile), badges.value_or(std::vector<UserBadgeForList>())};
}

std::optional<ProfileModeratorFields> moderator_fields(const UserProfileResult& user) {
  if (!user.maybe_moderator_fields) return std::nullopt;
  const auto& fields = *user.maybe_moderator_fields;
  // The flags are stored as one optional string, which is parsed here so that clients get a list.
  auto features = UserSessionFeatureFlags::from_optional_str(fields.maybe_feature_flags);
  return ProfileModeratorFields{.is_banned = fields.is_banned,
                                .maybe_mod_comments = fields.maybe_mod_comments,
                                .maybe_mod_user_token = fields.maybe_mod_user_token,
                                .maybe_feature_flags = {features.flags.begin(), features.flags.end()}};
}

// `is_moderator` matters only for the moderator fields; the rest is the same for all callers. Bans
// aren't checked here, so the caller must have done so.
UserProfileRecordForResponse describe(const RedisCacheData& data, bool is_moderator) {
  const auto& profile = data.user_profile.profile;
  // Also yields the default avatar, whose two indices are copied to the top level below, so that
  // both places agree.
  auto core_info = UserDetailsLight::from_db_fields(profile.user_token, profile.username, profile.display_name,
                                                    profile.email_gravatar_hash);
  return {
      .user_token = profile.user_token,
      .core_info = core_info,
      .username = profile.username,
      .display_name = profile.display_name,
      .email_gravatar_hash = profile.email_gravatar_hash,
      .default_avatar_index = core_info.default_avatar.image_index,
      .default_avatar_color_index = core_info.default_avatar.color_index,
      .profile_markdown = profile.profile_markdown,
      .profile_rendered_html = profile.profile_rendered_html,
      .user_role_slug = profile.user_role_slug,
      .disable_gravatar = profile.disable_gravatar,
      .preferred_tts_result_visibility = profile.preferred_tts_result_visibility,
      .preferred_w2l_result_visibility = profile.preferred_w2l_result_visibility,
      .discord_username = profile.discord_username,
      .twitch_username = profile.twitch_username,
      .twitter_username = profile.twitter_username,
      .patreon_username = profile.patreon_username,
      .github_username = profile.github_username,
      .cashapp_username = profile.cashapp_username,
      .website_url = profile.website_url,
      .badges = data.badges,
      .created_at = data.user_profile.created_at,
      .maybe_moderator_fields = is_moderator ? moderator_fields(data.user_profile) : std::nullopt,
  };
}

Result<JsonReply<ProfileSuccessResponse>, CommonWebError> get_profile(Call& call, PathValue<std::string> username) {
  MultiBenchmarkingTimer timer;
  const auto& server = call.server;
  auto caller = timer.time_section("session checker",
                                   [&] { return server.session_checker.maybe_get_user_session(call.request); });
  // Only a failed check ends the request. A guest is a successful check with an empty optional
  // inside.
  if (!caller) {
    log_warn("Session checker error: {}", caller.error().debug());
    return fail(CommonWebError::from_error(caller.error()));
  }
  // The optional is tested first, since a guest has no permissions to read. The right to ban is
  // what counts: a caller who may only edit other profiles gets current values, but neither banned
  // profiles nor moderator fields.
  bool is_moderator = *caller && (*caller)->permissions.can_ban_users;

  // The cached record is the same for all callers. What each of them may see is decided below.
  auto key = RedisKeys::user_profile(*username);
  auto data = try_get_user_from_redis_cache(server.redis, key);
  // Remembered before `data` may be replaced. From here on it tells whether Redis had an entry,
  // not where the data came from.
  bool is_cached = data.has_value();
  // With an entry in Redis, a guest gets the cached record, while the owner causes a new read.
  // Without one, both read from the database.
  if (!is_cached || may_change(*caller, *username)) data = TRY(read_profile(server.mysql, *username, timer));
  // Gives the same error as an unknown name, so the answer doesn't tell that the user exists. As
  // it returns before the cache is written, a banned profile gets into the cache only through a
  // moderator's request.
  if (data->user_profile.profile.is_banned && !is_moderator) return fail(CommonWebError::NotFound);
  // The database matches a username in countless spellings, for example with trailing blanks or invisible characters.
  // Only the real one is cached, so that the others can't fill the cache.
  bool is_its_name = to_ascii_lower(*username) == to_ascii_lower(data->user_profile.profile.username);
  // A current read made despite an existing entry doesn't replace it, so other callers may see the
  // older record until its 60 seconds are over. The outcome is ignored, because the response
  // doesn't depend on the cache.
  if (!is_cached && is_its_name) (void)server.redis.command("SET", key, json::write(*data), "EX", "60");

  JsonReply response(ProfileSuccessResponse{.user = describe(*data, is_moderator)});
  // The timings are sent only on request. The presence of the header is enough, whatever its
  // value.
  if (get_request_header_optional(call.request, "trace-clocks"))
    for (auto& [name, value] : timer.section_timings_as_headers()) response.headers.add(name, value);
  return response;
}

}  // namespace

http::Response get_profile_handler(Call& call) { return answer(call, get_profile); }
