/*
 * Stores a caller's rating and keeps the entity's counts in step with it. One transaction reads
 * and locks the old rating, writes the new one and applies the difference to the entity's stats.
 * Once it is done, the totals of a TTS model are updated and the positive count for the reply is
 * read.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/entity_stats/entity_stats.h"
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using mysql_queries::RatingsEvent;

namespace {

struct SetUserRatingRequest {
  UserRatingEntityType entity_type;
  std::string entity_token;
  UserRatingValue rating_value;
};

struct SetUserRatingResponse {
  bool success = true;
  uint64_t new_positive_rating_count_for_entity;
};

// Yields nothing if the rating stays the same, so that repeating a rating does not touch the
// counts.
std::optional<RatingsEvent> change_of_counts(UserRatingValue before, UserRatingValue after) {
  using enum RatingsEvent;
  // The first index is the old rating and the second the new one. The enum values must therefore
  // stay neutral 0, positive 1, negative 2: going from negative to positive reads changes[2][1],
  // NegativeChangedToPositive.
  static constexpr std::optional<RatingsEvent> changes[3][3] = {
      // to neutral,     positive,                  negative
      {std::nullopt, PositiveAdded, NegativeAdded},
      {PositiveRemoved, std::nullopt, PositiveChangedToNegative},
      {NegativeRemoved, NegativeChangedToPositive, std::nullopt},
  };
  return changes[static_cast<size_t>(before)][static_cast<size_t>(after)];
}

Result<void, DatabaseError> rate(mysql::Transaction& transaction, const UserToken& user, const UserRatingEntity& entity,
                                 UserRatingValue value, std::string_view ip_address) {
  // The lock has to come before the write. A second identical click then waits, finds the rating
  // already positive and changes no count; without it both could start from neutral and count
  // twice.
  auto before = TRY(mysql_queries::get_user_rating_transactional_locking(transaction, user, entity));
  TRY(mysql_queries::upsert_user_rating(transaction, user, entity, value, ip_address));
  // No earlier rating is treated as neutral, so a first rating of neutral is stored but creates no
  // stats row.
  auto change = change_of_counts(before ? before->rating_value : UserRatingValue::Neutral, value);
  auto counted = mysql_queries::counted_entity(entity);
  // Some entities, such as w2l_template, have no counts in the stats table. Their rating is saved
  // all the same.
  if (change && counted) TRY(mysql_queries::upsert_entity_stats_on_ratings_event(transaction, *counted, *change));
  return {};
}

Result<SetUserRatingResponse, CommonWebError> set_user_rating(Call& call, SetUserRatingRequest request) {
  // Runs before the session check, so a mismatched token is answered with 400 even for signed-out
  // callers.
  TRY(check_entity_token(request.entity_type, request.entity_token));
  auto user = TRY(require_user_session_even_if_banned(call));
  auto entity = rateable_entity(request.entity_type, request.entity_token);
  if (!entity) return fail(CommonWebError::bad_input("type not yet supported"));

  const auto& db = call.server.mysql;
  auto rated = db.transaction([&](mysql::Transaction& transaction) {
    return rate(transaction, user.user_token, *entity, request.rating_value, get_request_ip(call.request));
  });
  TRY(log_failure(LogLevel::Error, "Error upserting rating", std::move(rated)));
  // Takes only the token, not the change, and therefore has to run after the rating is stored.
  if (entity->type == UserRatingEntityType::TtsModel)
    TRY(log_failure(LogLevel::Error, "Error updating TTS rating summary stats",
                    mysql_queries::update_tts_model_ratings(db, entity->token)));
  auto count = TRY(mysql_queries::get_total_user_rating_count_for_entity(db, *entity));
  return SetUserRatingResponse{.new_positive_rating_count_for_entity = count};
}

}  // namespace

http::Response set_user_rating_handler(Call& call) { return answer(call, set_user_rating); }
