#pragma once
// Ratings by users, one per user and entity. A withdrawn rating becomes neutral. When you write a rating, also update
// the counts in entity_stats, in a transaction that begins with get_user_rating_transactional_locking().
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
// Also locks the user and, if there is a rating, the rating and the entity's counts.
Result<std::optional<UserRating>, DatabaseError> get_user_rating_transactional_locking(mysql::Transaction& transaction,
                                                                                       const UserToken& user,
                                                                                       const UserRatingEntity& entity);

Result<void, DatabaseError> upsert_user_rating(mysql::Transaction& transaction, const UserToken& user,
                                               const UserRatingEntity& entity, UserRatingValue value,
                                               std::string_view ip_address);
// Counts the ratings of an older voice model and stores the counts in the model's row.
Result<void, DatabaseError> update_tts_model_ratings(Transactor db, std::string_view tts_model_token);

// Counts only positive ratings.
Result<uint64_t, DatabaseError> get_total_user_rating_count_for_entity(Transactor db, const UserRatingEntity& entity);

struct BatchUserRating {
  std::string entity_token;
  UserRatingValue rating_value;
  UserRatingEntityType entity_type;
};
// Returns the user's ratings of these entities.
Result<std::vector<BatchUserRating>, DatabaseError> batch_get_user_ratings(Transactor db, const UserToken& user,
                                                                           const std::set<std::string>& entity_tokens);

}  // namespace mysql_queries
