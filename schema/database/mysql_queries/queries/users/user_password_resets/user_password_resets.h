#pragma once
// Codes, sent by mail, with which a user sets a new password. One serves once, within three hours, and only until the
// password or the address changes. They are kept as digests: pass a code as it is mailed or presented.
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
// None when the code doesn't serve or its user is banned. Else nobody can redeem it before a transaction ends in which
// it was looked up.
Result<std::optional<PasswordResetLookupInfo>, DatabaseError> lookup_password_reset_request(
    Transactor db, std::string_view public_reset_token);
// Sets the new password and uses the code up, in the transaction of the lookup.
Result<void, DatabaseError> change_password_from_password_reset(mysql::Transaction& transaction,
                                                                const PasswordResetLookupInfo& reset,
                                                                std::string_view password_hash,
                                                                std::string_view ip_address);

}  // namespace mysql_queries
