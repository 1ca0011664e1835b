/*
 * Turns a page of a user's own files into a response. own_media_files() leaves the paging to
 * own_list(), to which it passes the caller's fetch function, then converts the rows to the fields
 * named in own_media_file_info. If own_list() fails, no response is built and the error goes to
 * the caller.
 */
#pragma once
// Lists in which users find their own files, by folder or by tag.
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"
#include "service/web/lumora_web/state/server_state.h"

struct OwnMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> media_files;
  // Taken over from the page that own_list() returns, and empty when that page has no cursor.
  std::optional<std::string> maybe_cursor;
};

inline const MediaFileInfo<mysql_queries::MediaFileListRow> own_media_file_info(R"(
    token media_class media_type maybe_prompt_token maybe_batch_token media_links cover_image maybe_title
    maybe_original_filename maybe_frame_width maybe_frame_height maybe_duration_millis creator_set_visibility
    is_user_upload created_at updated_at)");

// See own_list().
template <class Fetch>
Result<OwnMediaFilesSuccessResponse, CommonWebError> own_media_files(const Call& call, std::string_view list,
                                                                     const OwnListParams& params, Fetch fetch) {
  auto page = TRY(own_list(call, list, params, std::move(fetch)));
  return OwnMediaFilesSuccessResponse{
      .media_files = own_media_file_info.of_all(std::move(page.rows), call.server.media_host),
      .maybe_cursor = std::move(page.maybe_cursor)};
}
