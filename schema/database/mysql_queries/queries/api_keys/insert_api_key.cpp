/*
 * Stores a new key as a digest plus its first 20 characters, the only part of its text that stays
 * readable.
 */
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_api_key(Transactor db, const NewApiKey& key) {
  // Values bind to the question marks by position. The address goes in twice, so both address
  // columns start out equal.
  TRY(db.execute(R"(
      INSERT INTO api_keys
      SET
        token = ?,
        api_key = ?,
        api_key_prefix = ?,
        name = ?,
        maybe_description = ?,
        owner_user_token = ?,
        ip_address_creation = ?,
        ip_address_update = ?,
        created_at = NOW())",
                 key.token, stored_credential(key.api_key), truncate_str(key.api_key, 20), key.name,
                 key.maybe_description, key.owner_user_token, key.ip_address, key.ip_address));
  return {};
}

}  // namespace mysql_queries
