/*
 * Serves the media files of all users as a list with cursors, to users who have access to
 * exploring. Access is checked before the cursor is decrypted, so a stranger with a garbled cursor
 * gets the authorization error. The rows that the query returns then serve twice, for the cursors
 * around the page and for the results.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/user_features.h"

using mysql_queries::ViewerScope;

namespace {

struct ListMediaFilesQueryParams {
  reflect::Flattened<CursorPageParams> page;
  reflect::Flattened<MediaFileFilterParams> filter;
  std::optional<bool> include_user_uploads;
};

const MediaFileInfo<mysql_queries::MediaFileListItem> explored_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type origin_category origin_product_category
    maybe_origin_model_type maybe_origin_model_token origin public_bucket_path public_bucket_url media_links cover_image
    maybe_creator stats creator_set_visibility is_user_upload is_intermediate_system_file maybe_title
    maybe_text_transcript maybe_style_name maybe_duration_millis created_at updated_at)");

Result<ListMediaFilesSuccessResponse<PaginationCursors>, CommonWebError> list_media_files(
    Call& call, Query<ListMediaFilesQueryParams> query) {
  const ServerState& server = call.server;
  auto user = TRY(server.session_checker.maybe_get_user_session(call.request));
  // Also refuses a request without a session. The code below relies on that when it dereferences
  // `user`.
  if (!allowed_explore_media_access(user)) {
    log_warn("Explore media access is not permitted for user");
    return fail(CommonWebError(CommonWebError::NotAuthorized));
  }
  auto page = TRY(read_cursor_page(server.sort_key_crypto, query->page));
  auto filters = query->filter.filters();
  filters.include_user_uploads = query->include_user_uploads.value_or(false);
  // Never Owner, so users don't find their own private files here unless they can ban users.
  filters.viewer_scope = user->permissions.can_ban_users ? ViewerScope::Privileged : ViewerScope::Anyone;
  auto files =
      TRY(log_failure(LogLevel::Warn, "Query error", mysql_queries::list_media_files(server.mysql, filters, page)));
  // Reads the files, so it must run before they are moved into the results.
  auto pagination = TRY(cursors_around(server.sort_key_crypto, files, page));
  return ListMediaFilesSuccessResponse<PaginationCursors>{
      .results = explored_media_file_info.of_all(std::move(files), server.media_host),
      .pagination = std::move(pagination)};
}

}  // namespace

http::Response list_media_files_handler(Call& call) { return answer(call, list_media_files); }
