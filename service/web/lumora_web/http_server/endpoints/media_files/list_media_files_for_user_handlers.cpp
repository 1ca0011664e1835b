// Lists one user's media files, in two versions: the first one counts all pages, the second one only says whether there
// are more.
#include "lib/time/stopwatch.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/user_features.h"

using mysql_queries::MediaFileFilters;
using mysql_queries::MediaFileListItem;
using mysql_queries::ViewerScope;
using MaybeUser = std::optional<SessionUserRecord>;

namespace {

struct ListMediaFilesForUserQueryParams {
  reflect::Flattened<NumberedPageParams> page;
  reflect::Flattened<MediaFileFilterParams> filter;
  // When absent, uploads are left out, of the count as well as of the page.
  std::optional<bool> include_user_uploads;
};

// Has no total, because the second version never runs the counting query.
struct UserMediaFileV2Pagination {
  uint64_t current;
  bool has_more;
};

// Both versions use this list of fields, so a change here reaches the clients of both.
const MediaFileInfo<MediaFileListItem> user_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type origin origin_category
    origin_product_category maybe_origin_model_type maybe_origin_model_token public_bucket_path public_bucket_url
    media_links maybe_prompt_token cover_image creator_set_visibility is_user_upload is_intermediate_system_file
    maybe_title maybe_text_transcript maybe_style_name maybe_duration_millis stats created_at updated_at)");

// `viewer` must not come from the session cache, because a cached session may have a username that belongs to another
// user by now.
ViewerScope viewer_scope(const MaybeUser& viewer, std::string_view username) {
  // Ownership is tested before the permission, so moderators who list their own files get Owner,
  // not Privileged. Visitors without a session get Anyone, like users who look at someone else.
  if (!viewer) return ViewerScope::Anyone;
  if (viewer->username == username) return ViewerScope::Owner;
  return viewer->permissions.can_ban_users ? ViewerScope::Privileged : ViewerScope::Anyone;
}

MediaFileFilters filters_for(const ListMediaFilesForUserQueryParams& query, const MaybeUser& viewer,
                             std::string_view username) {
  auto filters = query.filter.filters();
  filters.include_user_uploads = query.include_user_uploads.value_or(false);
  filters.viewer_scope = viewer_scope(viewer, username);
  return filters;
}

// Looks at the format alone, unlike the check for batches: a mocap file in another format stays,
// while a SceneRon file goes.
bool is_made_in_studio(const MediaFileListItem& file) {
  using enum MediaFileType;
  constexpr MediaFileType types[] = {Bvh, Fbx, Glb, Gltf, SceneRon};
  return std::ranges::count(types, file.media_type) > 0;
}

// Removes files after the page was read, so the response may contain fewer files than the page.
std::vector<MediaFileDetails> build_user_media_file_response(std::vector<MediaFileListItem> files,
                                                             const ServerState& server, const MaybeUser& viewer) {
  if (!allowed_studio_access(server.feature_flags, viewer)) std::erase_if(files, is_made_in_studio);
  return user_media_file_info.of_all(std::move(files), server.media_host);
}

Result<ListMediaFilesSuccessResponse<PaginationPage>, CommonWebError> list_media_files_for_user(
    Call& call, PathValue<std::string> username, Query<ListMediaFilesForUserQueryParams> query) {
  const ServerState& server = call.server;
  // A failed lookup ends the request, but a missing session only leaves `viewer` empty, and the
  // list goes on with the scope Anyone.
  auto viewer = TRY(server.session_checker.maybe_get_user_session_extended(call.request));
  auto page = TRY(read_numbered_page(query->page));
  // Built once and given to both queries, so that the count covers the same files as the pages.
  auto filters = filters_for(*query, viewer, *username);
  Stopwatch counting;
  uint64_t count = TRY(mysql_queries::count_media_files_for_user(server.mysql, *username, filters));
  double count_ms = counting.milliseconds();
  Stopwatch reading;
  auto files = TRY(mysql_queries::list_media_files_for_user(server.mysql, *username, filters, page));
  uint64_t index = query->page.page_index.value_or(0);
  log_info("Listed legacy user media: username={} page={} count_ms={:.0f} page_ms={:.0f}", *username, index, count_ms,
           reading.milliseconds());
  // `count` is divided as an integer: 4 files at 3 per page give 4 / 3 + 1 = 2 pages, 4 files at 2
  // per page give 3, and no files give 1. A page size of 0 was refused by `read_numbered_page`, so
  // the division is defined.
  return ListMediaFilesSuccessResponse<PaginationPage>{
      .results = build_user_media_file_response(std::move(files), server, viewer),
      .pagination = {.current = index, .total_page_count = count / page.limit + 1}};
}

Result<ListMediaFilesSuccessResponse<UserMediaFileV2Pagination>, CommonWebError> list_media_files_for_user_v2(
    Call& call, PathValue<std::string> username, Query<ListMediaFilesForUserQueryParams> query) {
  const ServerState& server = call.server;
  auto viewer = TRY(server.session_checker.maybe_get_user_session_extended(call.request));
  // A size above 100 is an error here, while the first version accepts 101.
  auto page = TRY(read_numbered_page(query->page, {.largest = 100, .refuses_more = true}));
  // The limit grows only after the page was worked out, so the start still follows the size that
  // was asked for: index 1 with size 2 begins at the third file, not the fourth.
  uint64_t page_size = page.limit++;  // one more row shows whether there is another page
  Stopwatch reading;
  auto files = TRY(
      mysql_queries::list_media_files_for_user(server.mysql, *username, filters_for(*query, viewer, *username), page));
  uint64_t index = query->page.page_index.value_or(0);
  log_info("Listed list_v2 user media: username={} page={} page_ms={:.0f}", *username, index, reading.milliseconds());
  // Has to be decided before the studio files are removed, or a removed file could hide that
  // another page exists. With size 3 and 4 rows read, this is true and the fourth row is dropped,
  // as it belongs to the next page.
  bool has_more = files.size() > page_size;
  if (has_more) files.pop_back();
  return ListMediaFilesSuccessResponse<UserMediaFileV2Pagination>{
      .results = build_user_media_file_response(std::move(files), server, viewer),
      .pagination = {.current = index, .has_more = has_more}};
}

}  // namespace

http::Response list_media_files_for_user_handler(Call& call) { return answer(call, list_media_files_for_user); }
http::Response list_media_files_for_user_v2_handler(Call& call) { return answer(call, list_media_files_for_user_v2); }
