#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct ListFoldersSuccessResponse {
  bool success = true;
  std::vector<FolderInfo> folders;
  std::optional<std::string> maybe_cursor;
};

struct ListSubfoldersSuccessResponse {
  bool success = true;
  std::vector<FolderInfo> subfolders;
  std::optional<std::string> maybe_cursor;
};

Result<ListFoldersSuccessResponse, CommonWebError> list_folders(Call& call, Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  auto page = TRY(own_list(call, "folders_all", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "list_folders_for_user failed",
                       mysql_queries::list_folders_for_user(call.server.mysql, user.user_token, cursor, limit));
  }));
  auto folders = TRY(folder_infos(call, page.rows));
  return ListFoldersSuccessResponse{.folders = std::move(folders), .maybe_cursor = std::move(page.maybe_cursor)};
}

Result<ListSubfoldersSuccessResponse, CommonWebError> list_subfolders(Call& call, PathToken<FolderToken> parent,
                                                                      Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  TRY(find_folder(call, parent, user.user_token));
  auto page = TRY(own_list(call, "subfolders", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "list_subfolders failed",
                       mysql_queries::list_subfolders(call.server.mysql, parent, user.user_token, cursor, limit));
  }));
  auto subfolders = TRY(folder_infos(call, page.rows));
  return ListSubfoldersSuccessResponse{.subfolders = std::move(subfolders),
                                       .maybe_cursor = std::move(page.maybe_cursor)};
}

}  // namespace

http::Response list_folders_handler(Call& call) { return answer(call, list_folders); }
http::Response list_subfolders_handler(Call& call) { return answer(call, list_subfolders); }
