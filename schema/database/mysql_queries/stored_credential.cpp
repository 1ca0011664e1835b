#include "schema/database/mysql_queries/stored_credential.h"

#include <openssl/sha.h>

namespace mysql_queries {

std::string stored_credential(std::string_view secret) {
  unsigned char digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), digest);
  return fmt::format("{:02x}", fmt::join(digest, ""));
}

}  // namespace mysql_queries
