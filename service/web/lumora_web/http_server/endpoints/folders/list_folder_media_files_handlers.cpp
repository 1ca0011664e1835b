#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/own_media_files.h"
#include "service/web/lumora_web/http_server/session/guards.h"

using mysql_queries::log_failure;

namespace {

const MediaFileInfo<mysql_queries::FolderMediaFileRow> folder_media_file_info(R"(
    token media_class media_type maybe_prompt_token maybe_batch_token media_links cover_image maybe_title
    maybe_original_filename maybe_frame_width maybe_frame_height maybe_duration_millis creator_set_visibility
    is_user_upload is_intermediate_system_file created_at updated_at added_to_folder_at)");

Result<OwnMediaFilesSuccessResponse, CommonWebError> list_folder_media_files(Call& call, PathToken<FolderToken> folder,
                                                                             Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  TRY(find_folder(call, folder, user.user_token));
  auto page = TRY(own_list(call, "folder_mf", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "list_folder_media_files failed",
                       mysql_queries::list_folder_media_files(call.server.mysql, folder, cursor, limit));
  }));
  return OwnMediaFilesSuccessResponse{
      .media_files = folder_media_file_info.of_all(std::move(page.rows), call.server.media_host),
      .maybe_cursor = std::move(page.maybe_cursor)};
}

struct ListMediaFilesWithoutFolderQueryParams {
  reflect::Flattened<OwnListParams> page;
  std::optional<MediaFileClass> filter_media_class;
};

Result<OwnMediaFilesSuccessResponse, CommonWebError> list_media_files_without_folder(
    Call& call, Query<ListMediaFilesWithoutFolderQueryParams> query) {
  auto user = TRY(require_user_session(call));
  return own_media_files(
      call, "folders_unfoldered_mf", query->page, [&](std::optional<uint64_t> cursor, uint32_t limit) {
        return log_failure(LogLevel::Warn, "list_media_files_without_folder failed",
                           mysql_queries::list_media_files_without_folder(call.server.mysql, user.user_token,
                                                                          query->filter_media_class, cursor, limit));
      });
}

}  // namespace

http::Response list_folder_media_files_handler(Call& call) { return answer(call, list_folder_media_files); }
http::Response list_media_files_without_folder_handler(Call& call) {
  return answer(call, list_media_files_without_folder);
}
