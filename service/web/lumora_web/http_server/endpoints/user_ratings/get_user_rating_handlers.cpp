/*
 * Tells callers how they have rated things, either one entity or a batch. The single lookup
 * demands a login, whereas the batch answers signed-out callers with neutral ratings. The batch
 * collects the stored ratings in a map and then walks through the requested tokens, so the reply
 * follows the request and not the database.
 */
#include "schema/database/mysql_queries/queries/users/user_ratings/user_ratings.h"
#include "schema/database/mysql_queries/strip_trailing_spaces.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct GetUserRatingResponse {
  bool success = true;
  // Null means the caller never rated the entity. A rating that was set to neutral is stored and
  // comes back as "neutral".
  std::optional<UserRatingValue> maybe_rating_value;
};

Result<GetUserRatingResponse, CommonWebError> get_user_rating(Call& call, PathValue<UserRatingEntityType> type,
                                                              PathValue<std::string> token) {
  // The session comes first, so a signed-out caller gets 401 even for a type that cannot be rated,
  // such as tts_result.
  auto user = TRY(require_user_session_even_if_banned(call));
  auto entity = rateable_entity(type, *token);
  if (!entity) return fail(CommonWebError::bad_input("type not yet supported"));
  auto rating = TRY(mysql_queries::get_user_rating(call.server.mysql, user.user_token, *entity));
  return GetUserRatingResponse{.maybe_rating_value = rating ? std::optional(rating->rating_value) : std::nullopt};
}

// ---- The caller's ratings of many entities. Without a login, all are neutral. ----

struct BatchGetUserRatingQueryParams {
  std::vector<std::string> tokens;
};

struct RatingRow {
  std::string entity_token;
  UserRatingEntityType entity_type;
  UserRatingValue rating_value;
};

struct BatchGetUserRatingResponse {
  bool success = true;
  std::vector<RatingRow> ratings;
};

Result<BatchGetUserRatingResponse, CommonWebError> batch_get_user_rating(Call& call,
                                                                         Query<BatchGetUserRatingQueryParams> query) {
  // Keys have no trailing spaces. A requested "m_1 " and a stored "m_1" thus meet at the same key.
  std::map<std::string, RatingRow> ratings;
  // A failed session lookup ends the request, but a missing session just leaves the map empty.
  if (auto user = TRY(find_user_session(call))) {
    const std::set<std::string> tokens(query->tokens.begin(), query->tokens.end());
    for (auto& row : TRY(mysql_queries::batch_get_user_ratings(call.server.mysql, user->user_token, tokens)))
      ratings[mysql_queries::strip_trailing_spaces(row.entity_token)] = {row.entity_token, row.entity_type,
                                                                         row.rating_value};
  }
  BatchGetUserRatingResponse response;
  // Tokens m_1, TM:1, m_1 give two entries, in that order.
  for (const auto& token : without_duplicates(query->tokens)) {
    auto found = ratings.find(mysql_queries::strip_trailing_spaces(token));
    // Without a stored rating there is no known type, so it is guessed from the token itself.
    response.ratings.push_back(found != ratings.end() ? found->second
                                                      : RatingRow{token, guess_entity_type<UserRatingEntityType>(token),
                                                                  UserRatingValue::Neutral});
    response.ratings.back().entity_token = token;  // as in the request
  }
  return response;
}

}  // namespace

http::Response get_user_rating_handler(Call& call) { return answer(call, get_user_rating); }
http::Response batch_get_user_rating_handler(Call& call) { return answer(call, batch_get_user_rating); }
