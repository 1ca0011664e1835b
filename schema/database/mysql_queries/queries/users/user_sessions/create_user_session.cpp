/*
 * Creates rows in user_sessions for ordinary logins and for staff who act as a user. Both public
 * functions go through create(), and differ in the impersonator, the creation type and the
 * lifetime they pass. The generated token is returned to the caller as the key for later lookups.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

// The lifetime becomes part of the SQL text, because the unit of an INTERVAL can't be a bound
// parameter. Pass only constants such as "60 MINUTE", never input from outside.
static Result<UserSessionToken, DatabaseError> create(Transactor db, const UserToken& user,
                                                      const std::optional<UserToken>& maybe_impersonator,
                                                      std::string_view ip_address,
                                                      UserWebSessionCreationType creation_type,
                                                      std::string_view lifetime) {
  auto token = UserSessionToken::generate();
  // The database's clock sets the expiry, and the lookups compare it with NOW() on the same clock.
  auto statement = fmt::format(R"(
      INSERT INTO user_sessions
      SET
        token = ?,
        user_token = ?,
        maybe_impersonation_user_token = ?,
        ip_address_creation = ?,
        maybe_creation_type = ?,
        expires_at = NOW() + INTERVAL {})",
                               lifetime);
  // On failure TRY returns the error here, so a caller never gets a token that has no row.
  auto session = TRY(db.execute(statement, token, user, maybe_impersonator, ip_address, creation_type));
  // Logs the row's id and not the token, since whoever holds the token can use the session.
  log_info("Created session id: {}", session.last_insert_id);
  return token;
}

Result<UserSessionToken, DatabaseError> create_user_session(Transactor db, const UserToken& user,
                                                            std::string_view ip_address,
                                                            UserWebSessionCreationType creation_type) {
  // Without an impersonator the column is NULL, which is how the lookups recognize a session that
  // the user opened.
  return create(db, user, std::nullopt, ip_address, creation_type, "1 YEAR");
}

Result<UserSessionToken, DatabaseError> create_impersonation_session(Transactor db, const UserToken& user,
                                                                     const UserToken& impersonator,
                                                                     std::string_view ip_address) {
  return create(db, user, impersonator, ip_address, UserWebSessionCreationType::Impersonation, "60 MINUTE");
}

}  // namespace mysql_queries
