/*
 * Stores a user's rating of an entity and recounts the ratings of one tts_models row. The upsert
 * changes only user_ratings, so stored counts stay as they were until something recounts them. For
 * a tts_model, run update_tts_model_ratings after the upsert and in the same transaction, because
 * it counts the rows that the upsert has written.
 */
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"

namespace mysql_queries {

Result<void, DatabaseError> upsert_user_rating(mysql::Transaction& transaction, const UserToken& user,
                                               const UserRatingEntity& entity, UserRatingValue value,
                                               std::string_view ip_address) {
  Transactor db(transaction);
  // A row that collides on a unique key is updated instead of inserted. A user's second rating of
  // the same entity thus replaces the value and address, and version goes from 1 to 2.
  TRY(db.execute(R"(
      INSERT INTO user_ratings
      SET
        user_token = ?,
        entity_type = ?,
        entity_token = ?,
        rating_value = ?,
        vote_ip_address = ?,
        version = 1
      ON DUPLICATE KEY UPDATE
        rating_value = VALUES(rating_value),
        vote_ip_address = VALUES(vote_ip_address),
        version = version + 1)",
                 user, entity.type, entity.token, value, ip_address));
  return {};
}

Result<void, DatabaseError> update_tts_model_ratings(Transactor db, std::string_view tts_model_token) {
  // COUNT skips NULL, so each IF counts just the matching rows: two positive, one negative and one
  // neutral rating give 3, 2 and 1. Without ratings the subquery still yields one row, which sets
  // the counts to 0. The token is bound twice, first for the ratings and then for the model.
  TRY(db.execute(R"(
      UPDATE tts_models AS model, (
        SELECT
          COUNT(IF(rating_value != 'neutral', 1, NULL)) AS total,
          COUNT(IF(rating_value = 'positive', 1, NULL)) AS positive,
          COUNT(IF(rating_value = 'negative', 1, NULL)) AS negative
        FROM user_ratings
        WHERE entity_type = 'tts_model' AND entity_token = ?
      ) AS ratings
      SET
        model.user_ratings_total_count = ratings.total,
        model.user_ratings_positive_count = ratings.positive,
        model.user_ratings_negative_count = ratings.negative,
        model.version = model.version + 1
      WHERE model.token = ?)",
                 tts_model_token, tts_model_token));
  return {};
}

}  // namespace mysql_queries
