#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"

namespace mysql_queries {

Result<UserSessionToken, DatabaseError> create_user_session(Transactor db, const UserToken& user,
                                                            std::string_view ip_address,
                                                            UserWebSessionCreationType creation_type) {
  auto token = UserSessionToken::generate();
  auto session = TRY(db.execute(R"(
      INSERT INTO user_sessions
      SET
        token = ?,
        user_token = ?,
        ip_address_creation = ?,
        maybe_creation_type = ?,
        expires_at = NOW() + INTERVAL 1 YEAR)",
                                token, user, ip_address, creation_type));
  log_info("Created session id: {}", session.last_insert_id);
  return token;
}

}  // namespace mysql_queries
