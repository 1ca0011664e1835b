/*
 * Creates a folder and shows a single one, with the same reply for both. A new folder is read back
 * through show_folder after the insert, so the reply is built from the stored row and not from the
 * request.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct CreateFolderRequest {
  std::string name;
  std::optional<FolderToken> maybe_parent_folder_token;
  std::optional<std::string> maybe_color_code;
};

struct FolderSuccessResponse {
  bool success = true;
  FolderInfo folder;
};

Result<FolderSuccessResponse, CommonWebError> show_folder(const Call& call, const FolderToken& token,
                                                          const UserToken& owner) {
  auto folder = TRY(find_folder(call, token, owner));
  // folder_infos returns one entry for each row it gets, so with this single row front() is valid.
  auto infos = TRY(folder_infos(call, {std::move(folder)}));
  return FolderSuccessResponse{.folder = std::move(infos.front())};
}

Result<FolderSuccessResponse, CommonWebError> create_folder(Call& call, CreateFolderRequest request) {
  auto user = TRY(require_user_session(call));
  auto name = TRY(clean_folder_name(request.name));
  // The limit here is 255 bytes, while color_code_folder allows 16. A missing code is checked as
  // "", which passes.
  TRY(check_color_code(request.maybe_color_code.value_or(""), 255));
  // The parent must belong to the same user. Its error is a 400 instead of find_folder's usual
  // NotFound, because the parent comes from the body and not from the path.
  if (request.maybe_parent_folder_token)
    TRY(find_folder(call, *request.maybe_parent_folder_token, user.user_token,
                    CommonWebError::bad_input("parent folder does not exist")));
  auto folder = TRY(mysql_queries::log_failure(
      LogLevel::Warn, "insert_folder failed",
      mysql_queries::insert_folder(call.server.mysql, {.name = std::move(name),
                                                       .owner_user_token = user.user_token,
                                                       .maybe_parent_folder_token = request.maybe_parent_folder_token,
                                                       .maybe_color_code = request.maybe_color_code})));
  return show_folder(call, folder, user.user_token);
}

Result<FolderSuccessResponse, CommonWebError> get_folder(Call& call, PathToken<FolderToken> folder) {
  auto user = TRY(require_user_session(call));
  // Another user's folder looks like a missing one, since find_folder searches by owner too.
  return show_folder(call, folder, user.user_token);
}

}  // namespace

http::Response create_folder_handler(Call& call) { return answer(call, create_folder); }
http::Response get_folder_handler(Call& call) { return answer(call, get_folder); }
