#pragma once
// Web sessions and who is behind them. A session is live until it is ended, expires or its account is deleted. Lookups
// find banned accounts too: callers turn them away.
#include "schema/database/mysql_queries/queries/users/user_roles/user_roles.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// The signed-in user. Sessions are cached as this record's JSON.
struct SessionUserRecord {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_address;
  std::string email_gravatar_hash;
  bool email_confirmed;
  bool email_confirmed_by_google;
  bool email_is_synthetic;
  bool is_without_password;
  bool username_is_not_customized;
  std::optional<std::string> maybe_stripe_customer_id;  // of the voice site
  std::optional<std::string> maybe_loyalty_program_key;
  bool disable_gravatar;
  std::optional<bool> auto_play_audio_preference;
  Visibility preferred_tts_result_visibility;
  Visibility preferred_w2l_result_visibility;
  std::optional<bool> auto_play_video_preference;
  std::optional<std::string> maybe_feature_flags;  // see UserSessionFeatureFlags
  bool can_access_studio;                          // see the function of this name
  std::string user_role_slug;
  bool is_banned;
  reflect::Flattened<RolePermissions> permissions;
};
Result<std::optional<SessionUserRecord>, DatabaseError> get_user_session_by_token(
    Transactor db, std::string_view session_token);
// By the account's own setting or by its feature flag.
bool can_access_studio(const SessionUserRecord& user);

// A new session, live for a year.
Result<UserSessionToken, DatabaseError> create_user_session(
    Transactor db, const UserToken& user, std::string_view ip_address,
    UserWebSessionCreationType creation_type = UserWebSessionCreationType::DirectLogin);

}  // namespace mysql_queries
