#pragma once
// What users rate, once an entity. A withdrawn rating stays as neutral. Whoever writes one also keeps the counts in
// entity_stats, in a transaction that begins with get_user_rating_transactional_locking.
#include <set>

#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UserRating {
  UserRatingValue rating_value;
  DateTime created_at;
  DateTime updated_at;
};
Result<std::optional<UserRating>, DatabaseError> get_user_rating(Transactor db, const UserToken& user,
                                                                 const UserRatingEntity& entity);
// Also locks the rating and the entity's counts.
Result<std::optional<UserRating>, DatabaseError> get_user_rating_transactional_locking(mysql::Transaction& transaction,
                                                                                       const UserToken& user,
                                                                                       const UserRatingEntity& entity);

Result<void, DatabaseError> upsert_user_rating(mysql::Transaction& transaction, const UserToken& user,
                                               const UserRatingEntity& entity, UserRatingValue value,
                                               std::string_view ip_address);
// Counts the ratings of an older voice into its row.
Result<void, DatabaseError> update_tts_model_ratings(Transactor db, std::string_view tts_model_token);

// Positive ones.
Result<uint64_t, DatabaseError> get_total_user_rating_count_for_entity(Transactor db, const UserRatingEntity& entity);

struct BatchUserRating {
  std::string entity_token;
  UserRatingValue rating_value;
  UserRatingEntityType entity_type;
};
// Those of the entities that the user rated.
Result<std::vector<BatchUserRating>, DatabaseError> batch_get_user_ratings(Transactor db, const UserToken& user,
                                                                           const std::set<std::string>& entity_tokens);

}  // namespace mysql_queries
