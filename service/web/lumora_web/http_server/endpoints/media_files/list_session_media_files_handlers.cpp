// Lists the signed-in user's own meshes, splats and projects.
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/guards.h"

using mysql_queries::KeysetPage;
using mysql_queries::SessionMediaFileListItem;
using MediaFilePage = ListMediaFilesSuccessResponse<PaginationCursors>;

namespace {

// `find` reads the user's rows of a page.
template <class Find>
Result<MediaFilePage, CommonWebError> list_session_media_files(const Call& call, const CursorPageParams& params,
                                                               const MediaFileInfo<SessionMediaFileListItem>& info,
                                                               Find find) {
  const ServerState& server = call.server;
  // Comes first because the token found here limits find to the caller's own files. Without a
  // session the request ends here, before the cursor or the database is read.
  auto user = TRY(require_user_session(call));
  // A page has 100 files unless the client asks for another size, and 1000 is the limit.
  auto page = TRY(read_cursor_page(server.sort_key_crypto, params, {.usual = 100, .largest = 1000}));
  std::vector<SessionMediaFileListItem> files = TRY(find(user.user_token, page));
  // The cursors are derived from the rows themselves, so this has to come before the return below
  // moves the rows away.
  auto pagination = TRY(cursors_around(server.sort_key_crypto, files, page));
  return MediaFilePage{.results = info.of_all(std::move(files), server.media_host),
                       .pagination = std::move(pagination)};
}

// Differs from session_project_info in that it has maybe_prompt_token and no project_type. A
// change meant for both kinds of list has to be made in both.
const MediaFileInfo<SessionMediaFileListItem> session_media_file_info(R"(
    token media_class media_type media_links cover_image/compact maybe_creator_user creator_set_visibility
    maybe_prompt_token maybe_title created_at updated_at)");

// The class is a template argument, so that each handler below can pass answer() a plain function
// of a call and a query. The same argument goes into the database query and the logged message,
// which keeps the two in step.
template <MediaFileClass media_class>
Result<MediaFilePage, CommonWebError> list_session_media_files_of_class(Call& call, Query<CursorPageParams> query) {
  // The lambda borrows call by reference, which holds because find runs before
  // list_session_media_files returns.
  return list_session_media_files(
      call, *query, session_media_file_info, [&](const UserToken& user, const KeysetPage& page) {
        return log_failure(
            LogLevel::Warn, fmt::format("List session {} media files query error", media_class),
            mysql_queries::list_session_media_files_by_class(call.server.mysql, user, media_class, page));
      });
}

const MediaFileInfo<SessionMediaFileListItem> session_project_info(R"(
    token media_class project_type media_type media_links cover_image/compact maybe_creator_user
    creator_set_visibility maybe_title created_at updated_at)");

struct ListSessionProjectMediaFilesQueryParams {
  // Converts to the CursorPageParams that list_session_media_files takes, so projects are paged
  // just as meshes and splats are.
  reflect::Flattened<CursorPageParams> page;
  // Goes to the query as it is. When the client leaves it out, the query gets an empty optional
  // rather than a default type.
  std::optional<MediaFileProjectType> filter_project_type;
};

Result<MediaFilePage, CommonWebError> list_session_project_media_files(
    Call& call, Query<ListSessionProjectMediaFilesQueryParams> query) {
  return list_session_media_files(
      call, query->page, session_project_info, [&](const UserToken& user, const KeysetPage& page) {
        return log_failure(
            LogLevel::Warn, "List session project media files query error",
            mysql_queries::list_session_project_media_files(call.server.mysql, user, query->filter_project_type, page));
      });
}

}  // namespace

http::Response list_session_mesh_media_files_handler(Call& call) {
  return answer(call, list_session_media_files_of_class<MediaFileClass::Mesh>);
}
http::Response list_session_splat_media_files_handler(Call& call) {
  return answer(call, list_session_media_files_of_class<MediaFileClass::Splat>);
}
http::Response list_session_project_media_files_handler(Call& call) {
  return answer(call, list_session_project_media_files);
}
