/*
 * Reads one user's rating of an entity, with or without locks, and counts an entity's positive
 * ratings. The locking variant is for a caller that goes on to change the rating in the same
 * transaction, and the plain one is for display or other reads. Failures are logged and then
 * returned, and a rating that doesn't exist is nullopt rather than an error.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"

namespace mysql_queries {

Result<std::optional<UserRating>, DatabaseError> get_user_rating(Transactor db, const UserToken& user,
                                                                 const UserRatingEntity& entity) {
  auto found = db.fetch_optional<UserRating>(R"(
      SELECT rating_value, created_at, updated_at
      FROM user_ratings
      WHERE user_token = ? AND entity_type = ? AND entity_token = ?
      LIMIT 1)",
                                             user, entity.type, entity.token);
  return log_failure(LogLevel::Error, "error querying user rating", std::move(found));
}

// The join also locks the entity's counts. Locking the user ensures that two simultaneous first ratings count as one.
Result<std::optional<UserRating>, DatabaseError> get_user_rating_transactional_locking(mysql::Transaction& transaction,
                                                                                       const UserToken& user,
                                                                                       const UserRatingEntity& entity) {
  // A first rating has no row yet that FOR UPDATE could lock, so the user's row serves instead. It
  // must be locked before the query: a second request then waits here and sees the first one's
  // rating once that has committed.
  TRY(lock_user(transaction, user));
  Transactor db(transaction);
  // The outer join keeps the rating even if the entity has no row in entity_stats. Row locks from
  // FOR UPDATE last until the transaction ends, so the caller should keep it short.
  auto found = db.fetch_optional<UserRating>(R"(
      SELECT
        r.rating_value,
        r.created_at,
        r.updated_at,
        es.ratings_positive_count AS unused_ratings_positive_count
      FROM user_ratings AS r
      LEFT OUTER JOIN entity_stats AS es ON r.entity_type = es.entity_type AND r.entity_token = es.entity_token
      WHERE r.user_token = ? AND r.entity_type = ? AND r.entity_token = ?
      LIMIT 1
      FOR UPDATE)",
                                             user, entity.type, entity.token);
  return log_failure(LogLevel::Error, "error querying user rating", std::move(found));
}

Result<uint64_t, DatabaseError> get_total_user_rating_count_for_entity(Transactor db, const UserRatingEntity& entity) {
  // Despite the function's name, only positive ratings count: two positive and one of another
  // value give 2. COUNT returns a row even when nothing matches, so an unrated entity gives 0.
  auto found = db.fetch_one<uint64_t>(R"(
      SELECT COUNT(*)
      FROM user_ratings
      WHERE entity_type = ? AND entity_token = ? AND rating_value = 'positive')",
                                      entity.type, entity.token);
  return log_failure(LogLevel::Warn, "get_total_user_rating_count db error", std::move(found));
}

}  // namespace mysql_queries
