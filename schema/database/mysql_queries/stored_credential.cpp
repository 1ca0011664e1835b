/*
 * Hashes without a salt, so that a lookup by equality works.
 */
#include "schema/database/mysql_queries/stored_credential.h"

#include "lib/hashing/hashing.h"

namespace mysql_queries {

std::string stored_credential(std::string_view secret) { return sha256_hash_bytes(secret); }

}  // namespace mysql_queries
