#pragma once
// Codes that users receive by e-mail to set a new password. A code works once, within three hours, and only until the
// password or the e-mail address changes. Pass codes as plain text. The functions hash them, because the database
// stores only digests.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

Result<void, DatabaseError> create_password_reset(Transactor db, const UserToken& user,
                                                  std::string_view public_reset_token, uint32_t password_version,
                                                  std::string_view ip_address);

struct PasswordResetLookupInfo {
  PasswordResetToken password_reset_token;
  UserToken user_token;
};
// Returns nullopt if the code is not valid or its user is banned.
Result<std::optional<PasswordResetLookupInfo>, DatabaseError> lookup_password_reset_request(
    Transactor db, std::string_view public_reset_token);
// Sets the new password and marks the code as redeemed. First lock the user (lock_user.h) and look the code up again,
// so that it can't be redeemed twice.
Result<void, DatabaseError> change_password_from_password_reset(mysql::Transaction& transaction,
                                                                const PasswordResetLookupInfo& reset,
                                                                std::string_view password_hash,
                                                                std::string_view ip_address);

}  // namespace mysql_queries
