#pragma once
// User profiles: the data of the public profile page, and the fields that only staff may see. Deleted accounts have no
// profile, but banned ones do.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct PublicUserProfile {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_gravatar_hash;
  std::string profile_markdown;
  std::string profile_rendered_html;
  std::string user_role_slug;
  bool disable_gravatar;
  bool is_banned;
  std::optional<std::string> discord_username;
  std::optional<std::string> twitch_username;
  std::optional<std::string> twitter_username;
  std::optional<std::string> patreon_username;
  std::optional<std::string> github_username;
  std::optional<std::string> cashapp_username;
  std::optional<std::string> website_url;
  Visibility preferred_tts_result_visibility;
  Visibility preferred_w2l_result_visibility;
};

struct UserProfileModeratorFields {
  bool is_banned;
  std::string email_address;
  std::optional<std::string> maybe_mod_comments;
  std::optional<std::string> maybe_mod_user_token;
  std::optional<std::string> maybe_feature_flags;
};
// Profiles are cached as this record's JSON.
struct UserProfileResult {
  reflect::Flattened<PublicUserProfile> profile;
  DateTime created_at;
  reflect::OmitEmpty<UserProfileModeratorFields> maybe_moderator_fields;  // always read, but only staff may see them
};
Result<std::optional<UserProfileResult>, DatabaseError> get_user_profile_by_username(Transactor db,
                                                                                     std::string_view username);

// A profile for staff tools, which may show all of it.
struct UserProfileByToken {
  struct ModeratorFields {
    bool is_banned;
    std::optional<std::string> maybe_mod_comments;
    std::optional<std::string> maybe_mod_user_token;
  };
  reflect::Flattened<PublicUserProfile> profile;
  std::optional<std::string> maybe_feature_flags;
  DateTime created_at;
  ModeratorFields maybe_moderator_fields;
};
Result<std::optional<UserProfileByToken>, DatabaseError> get_user_profile_by_token(Transactor db,
                                                                                   const UserToken& user);

// The user's website and accounts on other platforms.
struct ProfileLinks {
  std::optional<std::string> discord_username;
  std::optional<std::string> twitter_username;
  std::optional<std::string> twitch_username;
  std::optional<std::string> github_username;
  std::optional<std::string> cashapp_username;
  std::optional<std::string> website_url;
};
struct ProfileText {
  std::string markdown;
  std::string rendered_html;
};
struct ProfileEdit {
  std::optional<ProfileText> maybe_text;  // if absent, the text stays
  ProfileLinks links;                     // absent ones are removed
};
Result<void, DatabaseError> edit_user_profile_as_mod(Transactor db, const UserToken& user, const ProfileEdit& edit);
Result<void, DatabaseError> edit_user_profile_as_account_holder(Transactor db, const UserToken& user,
                                                                const ProfileEdit& edit, Visibility tts_results,
                                                                Visibility w2l_results, std::string_view ip_address);

}  // namespace mysql_queries
