/*
 * Finds the account behind an API key, a web session or an MCP session. Each public function
 * describes its table as a CredentialTable, and find_owner builds one query from it, so the checks
 * on the account are the same for all three. Banned accounts are returned with is_banned set,
 * while deleted ones aren't found.
 */
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_session_end.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/live_session.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

namespace {

// Pieces of SQL that find_owner pastes into its statement, so they must never contain input from
// outside. The fields are views, and their text has to outlive the call. The defaults suit a
// credential that has no token to report and keeps the owner's full rights.
struct CredentialTable {
  std::string_view name, owner_column, condition;
  std::string_view api_key_token = "NULL", mcp_session_token = "NULL";
  std::string_view has_staff_rights = "TRUE";
};

}  // namespace

// The condition must have exactly one placeholder, because the credential is the only value that
// is bound.
static Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError> find_owner(Transactor db,
                                                                                  const CredentialTable& table,
                                                                                  std::string_view credential) {
  // Where has_staff_rights is false, the role is reported as 'user' and can_ban_users as false,
  // whatever the account's real role is. The outer join keeps accounts whose role has no row in
  // user_roles, and COALESCE then makes can_ban_users false instead of NULL.
  auto statement = fmt::format(R"(
      SELECT
        users.token AS user_token,
        users.username,
        users.display_name,
        users.email_address,
        IF({0}, users.user_role_slug, 'user') AS user_role_slug,
        users.is_banned,
        {0} AND COALESCE(user_roles.can_ban_users, FALSE) AS can_ban_users,
        users.maybe_feature_flags,
        {1} AS maybe_api_key_token,
        {2} AS maybe_mcp_session_token
      FROM {3}
      INNER JOIN users ON users.token = {4}
      LEFT OUTER JOIN user_roles ON users.user_role_slug = user_roles.slug
      WHERE {5}
        AND users.user_deleted_at IS NULL
        AND users.mod_deleted_at IS NULL
      LIMIT 1)",
                               table.has_staff_rights, table.api_key_token, table.mcp_session_token, table.name,
                               table.owner_column, table.condition);
  return db.fetch_optional<ApiOrWebSessionUserRecord>(statement, credential);
}

Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError> get_api_or_web_session_user_by_api_key(
    Transactor db, std::string_view api_key) {
  // The table holds the result of stored_credential, not the key itself, so the presented key is
  // converted before the comparison.
  return find_owner(db,
                    {.name = "api_keys",
                     .owner_column = "api_keys.owner_user_token",
                     .condition = "api_keys.api_key = ? AND api_keys.maybe_deleted_at IS NULL",
                     .api_key_token = "api_keys.token"},
                    stored_credential(api_key));
}

Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError> get_api_or_web_session_user_by_session_token(
    Transactor db, std::string_view session_token) {
  // The session token is compared as it is, unlike the other two credentials. If staff opened the
  // session, has_staff_rights is false, so even the session of an admin's account gives them only
  // an ordinary user here.
  return find_owner(db,
                    {.name = "user_sessions",
                     .owner_column = "user_sessions.user_token",
                     .condition = live_session_with_token,
                     .has_staff_rights = "user_sessions.maybe_impersonation_user_token IS NULL"},
                    session_token);
}

Result<std::optional<ApiOrWebSessionUserRecord>, DatabaseError>
get_api_or_web_session_user_by_mcp_private_session_token(Transactor db, std::string_view private_session_token) {
  // mcp_session_ended_at is an SQL expression that is NULL until the session ends. The string is a
  // local variable so that the view in the CredentialTable stays valid during the call.
  auto is_live =
      fmt::format("mcp_sessions.private_session_token = ? AND {} IS NULL AND mcp_sessions.expires_at > NOW()",
                  mcp_session_ended_at);
  return find_owner(db,
                    {.name = "mcp_sessions",
                     .owner_column = "mcp_sessions.user_token",
                     .condition = is_live,
                     .mcp_session_token = "mcp_sessions.token"},
                    stored_credential(private_session_token));
}

}  // namespace mysql_queries
