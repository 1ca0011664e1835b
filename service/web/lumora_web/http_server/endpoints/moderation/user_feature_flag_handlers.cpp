/*
 * Shows staff the feature flags that exist, shows the flags of one user and edits them. The table
 * of descriptors feeds the first listing. The other two endpoints find the account by username or
 * token through the same helper. An edit is a variant that computes a new set from the stored one;
 * it is applied inside an audited transaction, after which the cached profile is deleted.
 */
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::UserProfileByToken;
using enum LogLevel;

namespace {

struct FeatureFlagDescriptor {
  UserFeatureFlag key;
  std::string full_name, description;
};

// The entries are sent in this order, and the test compares their keys with the words of
// UserFeatureFlag, so the table must keep the order of that enum.
const FeatureFlagDescriptor descriptors[] = {
    {UserFeatureFlag::ExploreMedia, "Explore Media",
     "Grants a user the ability to list media on Murmela (admin permission)"},
    {UserFeatureFlag::Studio, "Lumora Studio", "Access to Lumora Studio product"},
    {UserFeatureFlag::Upload3d, "Upload 3D", "Whether users are allowed to upload 3D models"},
    {UserFeatureFlag::VideoStyleTransfer, "Video Style Transfer", "Access to video style transfer on Lumora"},
    {UserFeatureFlag::SdWl, "DO NOT USE: Seedance Whitelist (legacy)", "DO NOT USE THIS. IT WILL BREAK ACCOUNTS."},
    {UserFeatureFlag::Hh, "Happy Horse (no Rate Limit)", "Access to Happy Horse (without a rate limit - dangerous)"},
    {UserFeatureFlag::HhRl, "Happy Horse (with Rate Limit)", "Access to Happy Horse (with a rate limit)"},
    {UserFeatureFlag::Referrals, "Referrals Program", "Access to the referrals program"},
    {UserFeatureFlag::ApiKey, "API Keys", "Access to API key creation"},
    {UserFeatureFlag::Minimax, "Minimax", "Access to Minimax"},
    {UserFeatureFlag::MinimaxP, "Minimax (Debugging Priority)", "Access to Minimax with debugging priority (admins)"},
    {UserFeatureFlag::UseQt, "QuickTime Video Output", "Access to QuickTime video output options for Seedance 2.5"},
};
// Stops the build when a flag is added without a descriptor. It compares the counts alone, so the
// keys must be kept distinct by hand.
static_assert(std::size(descriptors) == all_variants<UserFeatureFlag>().size(), "a descriptor for each flag");

// The initializer copies the whole table, so a default-constructed response is already complete.
struct ModeratorListAllFeatureFlagsResponse {
  bool success = true;
  std::vector<FeatureFlagDescriptor> feature_flags{std::begin(descriptors), std::end(descriptors)};
};

Result<ModeratorListAllFeatureFlagsResponse, CommonWebError> moderator_list_all_available_user_feature_flags(
    Call& call) {
  TRY(require_moderator(call));
  return ModeratorListAllFeatureFlagsResponse{};
}

// ---- One user's flags ----

Result<std::optional<UserProfileByToken>, DatabaseError> find_profile(Transactor db,
                                                                      std::string_view username_or_token) {
  auto text = trim(username_or_token);
  // Starts out as the typed text taken for a token. Text that doesn't begin like one, such as
  // "ann", is then replaced by the result of the username lookup, while "user_ben" skips that
  // query.
  std::optional user = UserToken::new_from_str(text);
  if (!is_user_token(text))
    user = TRY(
        log_failure(Warn, "Could not get user token by username", mysql_queries::get_user_token_by_username(db, text)));
  // An unknown username is an empty result and not an error, so callers choose their own reply to
  // it.
  if (!user) return std::nullopt;
  return log_failure(Warn, "Could not get user profile by token", mysql_queries::get_user_profile_by_token(db, *user));
}

struct ModeratorListUserFeatureFlagsResponse {
  bool success = true;
  UserToken user_token;
  std::string username, display_name;
  std::vector<UserFeatureFlag> feature_flags;
};

Result<ModeratorListUserFeatureFlagsResponse, CommonWebError> moderator_list_user_feature_flags(
    Call& call, PathValue<std::string> username_or_token) {
  TRY(require_moderator(call));
  auto user = TRY(find_profile(call.server.mysql, *username_or_token));
  if (!user) return fail(CommonWebError::NotFound);
  // The column holds a comma-separated text, which is parsed into a set. The reply therefore lists
  // the flags in the set's order and not as they were stored.
  auto flags = UserSessionFeatureFlags::from_optional_str(user->maybe_feature_flags).flags;
  return ModeratorListUserFeatureFlagsResponse{.user_token = user->profile.user_token,
                                               .username = user->profile.username,
                                               .display_name = user->profile.display_name,
                                               .feature_flags = {flags.begin(), flags.end()}};
}

struct ListedFeatureFlags {
  std::vector<UserFeatureFlag> flags;
};

// Four alternatives have the same type, so only the index tells the actions apart, and access by
// type wouldn't compile. In JSON, an action with a list is an object such as
// {"AddFlags":{"flags":["hh"]}}, while ClearAllFlags is a plain string.
struct EditUserFeatureFlagsOption
    : std::variant<ListedFeatureFlags, ListedFeatureFlags, ListedFeatureFlags, ListedFeatureFlags, std::monostate> {
  using variant::variant;
  // The alternatives, this enum and the tags must keep the same order. If one of them is reordered
  // alone, a request runs a different action from the one it names.
  enum Index : uint8_t { AddFlags, RemoveFlags, KeepFlags, SetExactFlags, ClearAllFlags };
  static constexpr auto tags = words("AddFlags", "RemoveFlags", "KeepFlags", "SetExactFlags", "ClearAllFlags");

  // Works on its own copy of the stored flags and returns the result. With api_key and studio
  // stored and the list hh and studio, adding gives studio, hh and api_key, removing gives
  // api_key, keeping gives studio, and setting gives studio and hh.
  UserSessionFeatureFlags applied_to(UserSessionFeatureFlags features) const {
    switch (index()) {
      // Merging sets skips the flags that the user already has, so adding a flag twice changes
      // nothing.
      case AddFlags: features.flags.merge(listed<AddFlags>().flags); return features;
      case RemoveFlags: features.remove_flags(listed<RemoveFlags>()); return features;
      case KeepFlags: features.keep_flags(listed<KeepFlags>()); return features;
      case SetExactFlags: return listed<SetExactFlags>();
      // ClearAllFlags ends up here. It carries no list to read, and the result is an empty set.
      default: return {};
    }
  }

 private:
  // The argument must be the index that is active now, as it is in each case of the switch,
  // because std::get throws for another one.
  template <size_t Alternative>
  UserSessionFeatureFlags listed() const {
    const auto& flags = std::get<Alternative>(*this).flags;
    // The set drops repeated flags, so ["hh","hh"] counts as one.
    return {{flags.begin(), flags.end()}};
  }
};

struct EditUserFeatureFlagsRequest {
  EditUserFeatureFlagsOption action;
};

// Reads the flags again under a lock, so that neither of two simultaneous edits is lost.
Result<void> edit_flags(mysql::Transaction& transaction, const UserToken& user, const EditUserFeatureFlagsOption& edit,
                        const mysql_queries::StaffAuditLog& action) {
  // A rerun after a deadlock starts here again and so edits what is stored by then, not what the
  // first attempt read.
  auto stored = TRY(mysql_queries::lock_user_feature_flags(transaction, user));
  // Parsing drops names that are no known flag. Stored text "api_key, forgotten,studio" thus loses
  // "forgotten" with the next edit, whatever that edit does.
  auto edited = edit.applied_to(UserSessionFeatureFlags::from_optional_str(stored));
  // An empty set is stored as NULL and not as an empty string. The actor and the IP address are
  // those of the staff audit entry.
  return mysql_queries::set_user_feature_flags(transaction, {.user_token = user,
                                                             .maybe_feature_flags = edited.maybe_serialize_string(),
                                                             .maybe_actor_user_token = action.staff_user_token,
                                                             .actor_ip_address = action.staff_ip_address});
}

Result<SimpleGenericJsonSuccess, CommonWebError> moderator_edit_user_feature_flags(
    Call& call, PathValue<std::string> username_or_token, EditUserFeatureFlagsRequest request) {
  auto moderator = TRY(require_moderator(call));
  auto found = TRY(find_profile(call.server.mysql, *username_or_token));
  // An unknown user gives a 500 here but a 404 in the listing above, and the test expects both.
  if (!found) return fail(CommonWebError::server_error_with_message("uncaught server error"));
  const auto& user = found->profile;
  auto action = staff_action(call, moderator, StaffAuditAction::EditUserFeatureFlags, user.user_token);
  // The profile found above serves only to identify the user. Its flags may be out of date by now,
  // so edit_flags() reads them again.
  auto edit = [&](mysql::Transaction& transaction) {
    return log_failure(Warn, "Could not set flags", edit_flags(transaction, user.user_token, request.action, action));
  };
  // The cached profile is deleted only after this has returned. If it were deleted before the
  // commit, a reader could fill the cache again with the old flags. The result of the deletion is
  // ignored, so it doesn't affect the reply.
  TRY(make_audited_change(
      call, action, edit,
      {.begin = "Could not start transaction for audit log", .commit = "Could not commit audit log transaction"}));
  (void)call.server.redis.command("DEL", RedisKeys::user_profile(user.username));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response moderator_list_all_available_user_feature_flags_handler(Call& call) {
  return answer(call, moderator_list_all_available_user_feature_flags);
}
http::Response moderator_list_user_feature_flags_handler(Call& call) {
  return answer(call, moderator_list_user_feature_flags);
}
http::Response moderator_edit_user_feature_flags_handler(Call& call) {
  return answer(call, moderator_edit_user_feature_flags);
}
