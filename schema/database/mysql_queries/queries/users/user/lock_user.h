#pragma once
// Locks the user's row until the transaction ends. Use this for changes that must happen only once per user: every
// other transaction that locks the same user waits for this one.
//
// Also lock the user before you store a credential, which is anything that gives access to the account: a password, an
// email address, a session, a Google identity, an API key, an MCP session or an approved device. Then check again what
// allowed the caller to store it. end_credentials() runs under the same lock. Otherwise, someone whose credentials have
// just ended could still store a new one. To avoid deadlocks, lock the user's row before the rows of credentials.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct LockedUser {
  std::string email_address;
  bool is_email_confirmed;  // by a reset code or by Google
  std::string password_hash;
};

// Returns nullopt if there is no such user.
inline Result<std::optional<LockedUser>, DatabaseError> lock_user(mysql::Transaction& transaction,
                                                                  const UserToken& user) {
  return Transactor(transaction)
      .fetch_optional<LockedUser>(R"(
      SELECT
        email_address,
        email_confirmed OR email_confirmed_by_google AS is_email_confirmed,
        password_hash
      FROM users
      WHERE token = ?
      FOR UPDATE)",
                                  user);
}

}  // namespace mysql_queries
