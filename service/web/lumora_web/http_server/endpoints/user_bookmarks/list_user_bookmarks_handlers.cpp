/*
 * Answers two public listings: the bookmarks one user has made, and the bookmarks placed on one
 * entity. For the first, the page parameters are checked, one query returns rows that already
 * carry the joined media file, weight, creator and stats columns, and each row is turned into a
 * list item without further queries. The session only tells that query who is looking and whether
 * private entities may be shown. The second hands its path values to its own query and moves the
 * rows into the reply.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"
#include "service/web/lumora_web/state/server_state.h"

using bucket_paths::MediaFileBucketPath;
using mysql_queries::log_failure;
using mysql_queries::UserBookmark;

namespace {

// ---- The bookmarks of a user ----

struct ListUserBookmarksQueryData {
  // Flattened puts the page parameters beside the scope filters in the query string, as in
  // "?page_size=10&sort_ascending=true". A filter that is left out stays empty and goes to the
  // query that way.
  reflect::Flattened<NumberedPageParams> page;
  std::optional<UserBookmarkEntityType> maybe_scoped_entity_type;
  std::optional<WeightsType> maybe_scoped_weight_type;
  std::optional<WeightsCategory> maybe_scoped_weight_category;
  std::optional<MediaFileType> maybe_scoped_media_file_type;
};

// The bucket path is rooted but has no host, such as "/media/a/ab/ab.png", while media_links holds
// complete addresses built from the same path and the media host.
struct MediaFileData {
  MediaFileType media_type;
  std::string public_bucket_path;
  MediaLinks media_links;
  LegacyCoverImageDetails cover;
  std::optional<UserDetailsLight> maybe_creator;
};

// The cover's bucket path is sent twice, here and inside cover. Both come from one
// LegacyCoverImageDetails value, so they agree, and both are null if the weight has no cover
// image.
struct WeightsData {
  std::string title;
  WeightsType weight_type;
  WeightsCategory weight_category;
  std::optional<std::string> maybe_cover_image_public_bucket_path;
  LegacyCoverImageDetails cover;
  std::optional<UserDetailsLight> maybe_creator;
};

// The JSON keys come out in the order of these fields, and the tests compare that text, so moving
// a field changes the reply.
struct UserBookmarkDetailsForUserList {
  UserBookmarkEntityType entity_type;
  std::string entity_token;
  std::optional<std::string> maybe_summary_text;
  std::optional<std::string> maybe_thumbnail_url;  // always null, but clients expect the key
  // At most one of these two blocks is filled, because each builder accepts a different entity
  // type. A bookmark of a user or a TTS model has null in both.
  std::optional<MediaFileData> maybe_media_file_data;
  std::optional<WeightsData> maybe_weight_data;
  SimpleEntityStats stats;
};

struct UserBookmarkListItem {
  UserBookmarkToken token;
  UserBookmarkDetailsForUserList details;
  DateTime created_at, updated_at;
};

struct ListUserBookmarksForUserSuccessResponse {
  bool success = true;
  std::vector<UserBookmarkListItem> results;
  PaginationPage pagination;
};

// Yields nothing unless the type, hash and creation time are all present, since they are
// dereferenced below. The bookmark stays in the list with a null block, which is what the tests
// expect for a deleted file.
std::optional<MediaFileData> media_file_data(const UserBookmark& row, const MediaHost& host) {
  if (row.entity_type != UserBookmarkEntityType::MediaFile || !row.maybe_media_file_type ||
      !row.maybe_media_file_public_bucket_hash || !row.maybe_media_file_created_at)
    return std::nullopt;
  // Prefix and extension are optional parts of the path. In the tests, hash "ab" with extension
  // ".png" leads to "/media/a/ab/ab.png".
  auto path = MediaFileBucketPath::from_object_hash(*row.maybe_media_file_public_bucket_hash,
                                                    row.maybe_media_file_public_bucket_prefix,
                                                    row.maybe_media_file_public_bucket_extension)
                  .full_object_path();
  // These columns may be empty too. The cover details therefore also get a default cover, which is
  // derived from the entity token.
  auto cover = cover_path(row.maybe_media_file_cover_image_public_bucket_hash,
                          row.maybe_media_file_cover_image_public_bucket_prefix,
                          row.maybe_media_file_cover_image_public_bucket_extension);
  return MediaFileData{.media_type = *row.maybe_media_file_type,
                       .public_bucket_path = path,
                       .media_links = MediaLinks::from_rooted_path(
                           host, path, {*row.maybe_media_file_created_at, row.maybe_media_file_thumbnail_version}),
                       .cover = LegacyCoverImageDetails::from_maybe_media_path(
                           host, cover, default_cover(MediaFileToken(row.entity_token))),
                       .maybe_creator = UserDetailsLight::from_optional_db_fields(
                           row.maybe_media_file_creator_user_token, row.maybe_media_file_creator_username,
                           row.maybe_media_file_creator_display_name, row.maybe_media_file_creator_gravatar_hash)};
}

// Returns data for deleted weights, too.
std::optional<WeightsData> weights_data(const UserBookmark& row, const MediaHost& host) {
  // The entity type is the only condition, unlike for media files, so a row whose weight columns
  // are all empty still produces a block.
  if (row.entity_type != UserBookmarkEntityType::ModelWeight) return std::nullopt;
  auto cover = LegacyCoverImageDetails::from_maybe_media_path(
      host,
      cover_path(row.maybe_model_weight_cover_image_public_bucket_hash,
                 row.maybe_model_weight_cover_image_public_bucket_prefix,
                 row.maybe_model_weight_cover_image_public_bucket_extension),
      default_cover(ModelWeightToken(row.entity_token)));
  // The fallbacks apply to a row without weight columns. Such a weight is shown with the title
  // "weight", type tt2 and category text_to_speech, and clients never get null for these three.
  return WeightsData{.title = row.maybe_descriptive_text.value_or("weight"),
                     .weight_type = row.maybe_model_weight_type.value_or(WeightsType::Tt2),
                     .weight_category = row.maybe_model_weight_category.value_or(WeightsCategory::TextToSpeech),
                     .maybe_cover_image_public_bucket_path = cover.maybe_cover_image_public_bucket_path,
                     .cover = cover,
                     .maybe_creator = UserDetailsLight::from_optional_db_fields(
                         row.maybe_model_weight_creator_user_token, row.maybe_model_weight_creator_username,
                         row.maybe_model_weight_creator_display_name, row.maybe_model_weight_creator_gravatar_hash)};
}

UserBookmarkListItem list_item(const UserBookmark& row, const MediaHost& host) {
  // The thumbnail is not named in this initializer and so keeps its empty default. Both builders
  // run for every row and sort out the entity type themselves; missing counts become 0.
  return {.token = row.token,
          .details = {.entity_type = row.entity_type,
                      .entity_token = row.entity_token,
                      .maybe_summary_text = row.maybe_descriptive_text,
                      .maybe_media_file_data = media_file_data(row, host),
                      .maybe_weight_data = weights_data(row, host),
                      .stats = {row.maybe_ratings_positive_count.value_or(0), row.maybe_bookmark_count.value_or(0)}},
          .created_at = row.created_at,
          .updated_at = row.updated_at};
}

Result<ListUserBookmarksForUserSuccessResponse, SimpleWebError> list_user_bookmarks_for_user(
    Call& call, PathValue<std::string> username, Query<ListUserBookmarksQueryData> query) {
  // A bad page size ends the request before the database is asked. The division by sought.limit
  // further down relies on this, as page_size=0 is refused here.
  auto sought = TRY(read_numbered_page(query->page, {.largest = 2000}));
  // Pages are numbered from 0, and a request without an index gets the first one.
  const uint64_t page_index = query->page.page_index.value_or(0);
  auto viewer = find_user_session(call).value_or(std::nullopt);  // anyone may look, even with an invalid cookie
  // Visibility is decided inside the query, so total_count covers just the rows this viewer may
  // see and pages are not thinned out afterwards. The viewer's token is passed for every signed-in
  // caller, can_see_private is true for moderators alone. An unknown username gives an empty list,
  // not an error.
  auto found = mysql_queries::list_user_bookmarks_by_maybe_entity_type(
      call.server.mysql, {.maybe_username = *username,
                          .maybe_entity_type = query->maybe_scoped_entity_type,
                          .maybe_weights_type = query->maybe_scoped_weight_type,
                          .maybe_weights_category = query->maybe_scoped_weight_category,
                          .maybe_media_file_type = query->maybe_scoped_media_file_type,
                          .maybe_viewer = viewer ? std::optional(viewer->user_token) : std::nullopt,
                          .can_see_private = viewer && is_moderator(*viewer),
                          .sort_ascending = sought.sort_ascending,
                          .page_size = sought.limit,
                          .page_index = page_index});
  auto page = TRY(log_failure(LogLevel::Warn, "Query error", std::move(found)));
  // With 30 bookmarks and a limit of 25 the count is 30 / 25 = 1, though index 1 still holds the
  // last 5. With a limit of 10 it is 3, for the indexes 0 to 2.
  ListUserBookmarksForUserSuccessResponse response{
      .pagination = {.current = page_index,
                     .total_page_count = page.total_count / sought.limit}};  // clients expect it rounded down
  // The query has already sorted the rows, and their order is kept.
  for (const auto& row : page.bookmarks) response.results.push_back(list_item(row, call.server.media_host));
  return response;
}

// ---- The bookmarks of an entity ----

struct UserBookmarkForEntityListItem {
  UserBookmarkToken token;
  UserDetailsLight user;
  DateTime created_at, updated_at;
};

struct ListUserBookmarksForEntitySuccessResponse {
  bool success = true;
  std::vector<UserBookmarkForEntityListItem> user_bookmarks;
};

// There is no paging here and the session is not consulted. A type that does not parse, such as
// "poem", is answered with 404 before this function runs.
Result<ListUserBookmarksForEntitySuccessResponse, SimpleWebError> list_user_bookmarks_for_entity(
    Call& call, PathValue<UserBookmarkEntityType> type, PathValue<std::string> token) {
  auto rows = mysql_queries::list_user_bookmarks_for_entity(call.server.mysql, {type, token});
  ListUserBookmarksForEntitySuccessResponse response;
  // The rows are not used again, so their strings are moved out, which is why the loop variable is
  // not const.
  for (auto& row : TRY(std::move(rows)))
    response.user_bookmarks.push_back(
        {.token = std::move(row.token),
         .user = UserDetailsLight::from_db_fields(std::move(row.user_token), std::move(row.username),
                                                  std::move(row.user_display_name), std::move(row.user_gravatar_hash)),
         .created_at = row.created_at,
         .updated_at = row.updated_at});
  return response;
}

}  // namespace

// answer() fills the typed path and query parameters from the function's signature and turns the
// Result into the HTTP response.
http::Response list_user_bookmarks_for_user_handler(Call& call) { return answer(call, list_user_bookmarks_for_user); }
http::Response list_user_bookmarks_for_entity_handler(Call& call) {
  return answer(call, list_user_bookmarks_for_entity);
}
