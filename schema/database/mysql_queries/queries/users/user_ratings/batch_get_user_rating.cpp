/*
 * Fetches a user's ratings of many entities with one query and converts the stored strings to
 * enums. Entities without a rating have no entry in the result, and the query sets no order, so
 * callers must match the entries by token.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"

namespace mysql_queries {

namespace {

struct StoredRating {
  std::string entity_token, entity_type, rating_value;
};

}  // namespace

Result<std::vector<BatchUserRating>, DatabaseError> batch_get_user_ratings(Transactor db, const UserToken& user,
                                                                           const std::set<std::string>& entity_tokens) {
  // The filter uses the token alone, without the entity type, so the type is read from the row and
  // returned with the rating.
  auto found = fetch_in<StoredRating>(db, R"(
      SELECT entity_type, entity_token, rating_value
      FROM user_ratings
      WHERE user_token = ? AND entity_token IN ({}))",
                                      {user}, entity_tokens);
  auto rows = TRY(log_failure(LogLevel::Error, "error querying", std::move(found)));
  std::vector<BatchUserRating> ratings;
  // An unrecognised rating becomes Neutral, and an unrecognised entity type becomes W2lTemplate.
  for (auto& row : rows)  // an unknown value must not hide the other ratings
    ratings.push_back({std::move(row.entity_token),
                       find_str<UserRatingValue>(row.rating_value).value_or(UserRatingValue::Neutral),
                       find_str<UserRatingEntityType>(row.entity_type).value_or(UserRatingEntityType::W2lTemplate)});
  return ratings;
}

}  // namespace mysql_queries
