#pragma once
// Web sessions, and lookups of the user to whom a session or another credential belongs. A session is live until it is
// ended, it expires or its account is deleted. Unless a comment says otherwise, lookups also find banned accounts,
// which the caller has to reject.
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
  std::optional<std::string> maybe_stripe_customer_id;  // for the voice site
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
  bool is_impersonated;  // staff opened the session in the user's name
  reflect::Flattened<RolePermissions> permissions;
};
Result<std::optional<SessionUserRecord>, DatabaseError> get_user_session_by_token(Transactor db,
                                                                                  std::string_view session_token);
// Returns the same record for a user who was identified in another way.
Result<std::optional<SessionUserRecord>, DatabaseError> get_session_user(Transactor db, const UserToken& user);
// Returns true if the account's own setting or its feature flag allows it.
bool can_access_studio(const SessionUserRecord& user);

// Creates a session that lasts a year.
Result<UserSessionToken, DatabaseError> create_user_session(
    Transactor db, const UserToken& user, std::string_view ip_address,
    UserWebSessionCreationType creation_type = UserWebSessionCreationType::DirectLogin);

// Creates a session in which a staff member acts as the user. It lasts an hour.
Result<UserSessionToken, DatabaseError> create_impersonation_session(Transactor db, const UserToken& user,
                                                                     const UserToken& impersonator,
                                                                     std::string_view ip_address);

// Ends the session. If it has ended already, the time of its end stays.
Result<void, DatabaseError> delete_user_session(Transactor db, std::string_view session_token);

struct RedeemedSessionRecord {
  uint64_t id;
  std::string token;
  std::string user_token;
  std::string username;
};
// Returns the live session that a device received for a login challenge. Returns nullopt if the user is banned.
Result<std::optional<RedeemedSessionRecord>, DatabaseError> find_redeemed_session(Transactor db,
                                                                                  uint64_t user_session_id,
                                                                                  std::string_view user_token);
// Returns true if the session is live and belongs to the user. Returns false if staff opened it in the user's name, or
// if the user is banned.
Result<bool, DatabaseError> is_own_live_session(Transactor db, std::string_view session_token, const UserToken& user);

// The caller of an endpoint that accepts API keys and MCP sessions as well as web sessions.
struct ApiOrWebSessionUserRecord {
  UserToken user_token;
  std::string username;
  std::string display_name;
  std::string email_address;
  std::string user_role_slug;
  bool is_banned;
  bool can_ban_users;
  std::optional<std::string> maybe_feature_flags;
  std::optional<ApiKeyToken> maybe_api_key_token;          // set if the caller presented an API key
  std::optional<McpSessionToken> maybe_mcp_session_token;  // set if the caller presented an MCP session's private token
};
Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError> get_api_or_web_session_user_by_api_key(
    Transactor db, std::string_view api_key);
// If staff opened the session in the user's name, returns an ordinary user without the rights of staff.
Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError> get_api_or_web_session_user_by_session_token(
    Transactor db, std::string_view session_token);
Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError>
get_api_or_web_session_user_by_mcp_private_session_token(Transactor db, std::string_view private_session_token);

}  // namespace mysql_queries
