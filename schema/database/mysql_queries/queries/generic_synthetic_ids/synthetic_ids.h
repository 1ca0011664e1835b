#pragma once
// Consecutive numbers for each user's files, with one row per user and category. Each function returns the next number.
// The number is used up when the transaction commits. Until then, other transactions that need one from the same row
// wait.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> transactional_increment_generic_synthetic_id(mysql::Transaction& transaction,
                                                                             const UserToken& user,
                                                                             IdCategory category);
Result<uint64_t, DatabaseError> increment_media_upload_synthetic_id(mysql::Transaction& transaction,
                                                                    const UserToken& user);
Result<uint64_t, DatabaseError> increment_tts_result_synthetic_id(mysql::Transaction& transaction,
                                                                  const UserToken& user);

}  // namespace mysql_queries
