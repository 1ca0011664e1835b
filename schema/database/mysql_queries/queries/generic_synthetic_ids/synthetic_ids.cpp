/*
 * Takes the next number from a user's counter with one upsert, so no other transaction can get in
 * between reading and incrementing it. The functions differ only in the table and its key; they
 * share the SQL tail `next_number`. The column `next_id` holds the number handed out last, not the
 * one to come.
 */
#include "schema/database/mysql_queries/queries/generic_synthetic_ids/synthetic_ids.h"

namespace mysql_queries {

// LAST_INSERT_ID(number) makes the statement return the number as its last_insert_id.
static constexpr std::string_view next_number =
    "next_id = LAST_INSERT_ID(1) ON DUPLICATE KEY UPDATE next_id = LAST_INSERT_ID(next_id + 1)";

Result<uint64_t, DatabaseError> transactional_increment_generic_synthetic_id(mysql::Transaction& transaction,
                                                                             const UserToken& user,
                                                                             IdCategory category) {
  // The first call for a user and category inserts 1 and returns 1. The second finds that row,
  // stores 1 + 1 and returns 2.
  auto taken = TRY(Transactor(transaction)
                       .execute(fmt::format("INSERT INTO generic_synthetic_ids SET user_token = ?, id_category = ?, {}",
                                            next_number),
                                user, category));
  return taken.last_insert_id;
}

// `table` becomes part of the SQL text, because a placeholder can only stand for a value, so pass
// only constant names.
static Result<uint64_t, DatabaseError> increment_in(Transactor db, std::string_view table, const UserToken& user) {
  return TRY(db.execute(fmt::format("INSERT INTO {} SET user_token = ?, {}", table, next_number), user)).last_insert_id;
}

Result<uint64_t, DatabaseError> increment_media_upload_synthetic_id(mysql::Transaction& transaction,
                                                                    const UserToken& user) {
  return increment_in(transaction, "media_upload_synthetic_ids", user);
}

Result<uint64_t, DatabaseError> increment_tts_result_synthetic_id(mysql::Transaction& transaction,
                                                                  const UserToken& user) {
  return increment_in(transaction, "tts_result_synthetic_ids", user);
}

}  // namespace mysql_queries
