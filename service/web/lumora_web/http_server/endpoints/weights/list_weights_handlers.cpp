#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/weights/weight_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using reflect::Flattened;

namespace {

// Clients get only the error's name, as plain text.
struct ListWeightError {
  CommonWebError error;

  template <std::convertible_to<CommonWebError> E>
  ListWeightError(E&& from) : error(std::forward<E>(from)) {}
  http::Response error_response() const {
    auto response = error.error_response();
    response.headers = {{"Content-Type", "text/plain; charset=utf-8"}};
    response.body = response.status == 400 ? "BadInput" : "ServerError";
    return response;
  }
};

// ---- The first and last fields of the items in all lists ----

struct WeightHeading {
  ModelWeightToken weight_token;
  WeightsType weight_type;
  WeightsCategory weight_category;
  std::string title;
  std::optional<std::string> maybe_ietf_language_tag, maybe_ietf_primary_language_subtag;
};

WeightHeading heading(const RetrievedModelWeight& weight) {
  return {weight.title.token, weight.title.weights_type,      weight.title.weights_category,
          weight.title.title, weight.maybe_ietf_language_tag, weight.maybe_ietf_primary_language_subtag};
}

struct WeightHistory {
  SimpleEntityStats stats;
  uint32_t usage_count;
  DateTime created_at, updated_at;
};

WeightHistory history(const RetrievedModelWeight& weight) {
  return {entity_stats(weight.stats), weight_usage_count(weight), weight.times.created_at, weight.times.updated_at};
}

// ---- Weights that staff have pinned ----

struct PinnedModelWeightForList {
  Flattened<WeightHeading> heading;
  std::optional<std::string> maybe_url_slug;
  UserDetailsLight creator;
  Flattened<WeightCover> cover;
  Flattened<WeightHistory> history;
};

struct ListPinnedWeightsSuccessResponse {
  bool success = true;
  std::vector<PinnedModelWeightForList> results;
};

Result<ListPinnedWeightsSuccessResponse, ListWeightError> list_pinned_weights(Call& call) {
  const ServerState& server = call.server;
  auto tokens = TRY(read_pinned_tokens<ModelWeightToken>(server.redis, "pinned_weights_list"));
  auto weights = TRY(
      log_failure(LogLevel::Warn, "Query error", mysql_queries::list_weights_by_tokens(server.mysql, tokens, false)));
  ListPinnedWeightsSuccessResponse response;
  for (const auto& weight : weights)
    response.results.push_back({.heading = heading(weight),
                                .maybe_url_slug = title_to_url_slug(weight.title.title),
                                .creator = weight_creator(weight),
                                .cover = weight_cover(weight, server.media_host),
                                .history = history(weight)});
  return response;
}

// ---- The weights of one user ----

struct ListWeightsForUserQueryParams {
  Flattened<NumberedPageParams> page;
  std::optional<WeightsType> maybe_scoped_weight_type;
  std::optional<WeightsCategory> maybe_scoped_weight_category;
};

struct Weight {
  Flattened<WeightHeading> heading;
  UserDetailsLight creator;
  Visibility creator_set_visibility;
  std::optional<std::string> maybe_url_slug;
  Flattened<WeightFile> file;
  Flattened<WeightCover> cover;
  Flattened<WeightHistory> history;
};

struct ListWeightsByUserSuccessResponse {
  bool success = true;
  std::vector<Weight> results;
  PaginationPage pagination;
};

Result<ListWeightsByUserSuccessResponse, CommonWebError> list_weights_by_user(
    Call& call, PathValue<std::string> username, Query<ListWeightsForUserQueryParams> query) {
  const ServerState& server = call.server;
  // Reads the session from the database, because a cached one may have a username that belongs to another user by now.
  auto user = TRY(find_user_session_extended(call));
  auto page = TRY(read_numbered_page(query->page));
  mysql_queries::ModelWeightFilter filter{
      .maybe_creator_username = *username,
      .maybe_weights_type = query->maybe_scoped_weight_type,
      .maybe_weights_category = query->maybe_scoped_weight_category,
      .include_non_public = user && (user->username == *username || user->permissions.can_ban_users)};
  auto found = TRY(log_failure(LogLevel::Warn, "Error querying for weights",
                               mysql_queries::list_weights_by_creator_username(server.mysql, filter, page)));
  ListWeightsByUserSuccessResponse response{.pagination = {query->page.page_index.value_or(0), found.total_page_count}};
  for (const auto& weight : found.records)
    response.results.push_back({.heading = heading(weight),
                                .creator = weight_creator(weight),
                                .creator_set_visibility = weight.source.creator_set_visibility,
                                .maybe_url_slug = title_to_url_slug(weight.title.title),
                                .file = weight_file(weight),
                                .cover = weight_cover(weight, server.media_host),
                                .history = history(weight)});
  return response;
}

// ---- The weights of all users ----

struct ListAvailableWeightsQuery {
  std::optional<bool> sort_ascending;
  std::optional<uint16_t> page_size;
  std::optional<std::string> username;  // ignored
  std::optional<WeightsType> weight_type;
  std::optional<WeightsCategory> weight_category;
  std::optional<bool> cursor_is_reversed;
  std::optional<std::string> cursor;
};

struct ModelWeightForList {
  Flattened<WeightHeading> heading;
  std::optional<std::string> maybe_url_slug, maybe_cover_image_public_bucket_path;
  LegacyCoverImageDetails cover_image;
  UserDetailsLight creator;
  Visibility creator_set_visibility;
  Flattened<WeightFile> file;
  std::string creator_username, creator_display_name, creator_email_gravatar_hash;
  Flattened<WeightHistory> history;
};

struct ListAvailableWeightsSuccessResponse {
  bool success = true;
  std::vector<ModelWeightForList> results;
  PaginationCursors pagination;
};

ModelWeightForList available_weight(const RetrievedModelWeight& weight, const MediaHost& host) {
  auto cover = weight_cover(weight, host);
  return {.heading = heading(weight),
          .maybe_url_slug = title_to_url_slug(weight.title.title),
          .maybe_cover_image_public_bucket_path = std::move(cover.maybe_cover_image_public_bucket_path),
          .cover_image = std::move(cover.cover_image),
          .creator = weight_creator(weight),
          .creator_set_visibility = weight.source.creator_set_visibility,
          .file = weight_file(weight),
          .creator_username = weight.source.creator_username,
          .creator_display_name = weight.source.creator_display_name,
          .creator_email_gravatar_hash = weight.source.creator_gravatar_hash,
          .history = history(weight)};
}

Result<ListAvailableWeightsSuccessResponse, ListWeightError> list_available_weights(
    Call& call, Query<ListAvailableWeightsQuery> query) {
  const ServerState& server = call.server;
  auto user = TRY(find_user_session(call));
  if (query->page_size == 0) return fail(CommonWebError::bad_input("page_size must be at least 1"));
  CursorPageParams wanted{query->sort_ascending, query->page_size, query->cursor, query->cursor_is_reversed};
  auto page = TRY(read_cursor_page(server.sort_key_crypto, wanted));
  mysql_queries::ModelWeightFilter filter{.maybe_weights_type = query->weight_type,
                                          .maybe_weights_category = query->weight_category,
                                          .include_non_public = user && user->permissions.can_ban_users};
  auto rows = TRY(
      log_failure(LogLevel::Warn, "Query error", mysql_queries::list_available_weights(server.mysql, filter, page)));
  ListAvailableWeightsSuccessResponse response;
  if (!rows.empty())
    response.pagination = TRY(cursors_around(server.sort_key_crypto, rows.front().weight_id, rows.back().weight_id));
  response.pagination.cursor_is_reversed = page.cursor_is_reversed;
  for (const auto& row : rows) response.results.push_back(available_weight(row.weight, server.media_host));
  return response;
}

}  // namespace

http::Response list_pinned_weights_handler(Call& call) { return answer(call, list_pinned_weights); }
http::Response list_weights_by_user_handler(Call& call) { return answer(call, list_weights_by_user); }
http::Response list_available_weights_handler(Call& call) { return answer(call, list_available_weights); }
