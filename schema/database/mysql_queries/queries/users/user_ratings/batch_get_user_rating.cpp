#include "schema/database/mysql_queries/queries/users/for_entities.h"
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"

namespace mysql_queries {

struct StoredRating {
  std::string entity_token, entity_type, rating_value;
};

Result<std::vector<BatchUserRating>, DatabaseError> batch_get_user_ratings(Transactor db, const UserToken& user,
                                                                           const std::set<std::string>& entity_tokens) {
  auto rows = TRY(fetch_for_entities<StoredRating>(
      db, "SELECT entity_type, entity_token, rating_value FROM user_ratings", user, entity_tokens));
  std::vector<BatchUserRating> ratings;
  for (auto& row : rows)  // one unknown word must not hide the other ratings
    ratings.push_back({std::move(row.entity_token),
                       find_str<UserRatingValue>(row.rating_value).value_or(UserRatingValue::Neutral),
                       find_str<UserRatingEntityType>(row.entity_type).value_or(UserRatingEntityType::W2lTemplate)});
  return ratings;
}

}  // namespace mysql_queries
