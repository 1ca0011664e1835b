/*
 * Changes a folder for its owner: name, star, color code, cover image or deletion. Each function
 * first requires a session, and TRY leaves it at the first error, so the update at the end runs
 * only if every check before it passed. The setters call find_folder to turn a missing or foreign
 * folder into an error before they write, and the user's token goes into each write as well.
 * Database errors go through log_failure on their way to the caller.
 */
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct RenameFolderRequest {
  std::string new_name;
};

Result<SimpleGenericJsonSuccess, CommonWebError> rename_folder(Call& call, PathToken<FolderToken> folder,
                                                               RenameFolderRequest request) {
  auto user = TRY(require_user_session(call));
  // Comes before the folder lookup, so a blank name is a bad input even if the folder doesn't
  // exist.
  auto name = TRY(clean_folder_name(request.new_name));
  // The row itself isn't needed; the call is here for its NotFound error.
  TRY(find_folder(call, folder, user.user_token));
  TRY(log_failure(LogLevel::Warn, "update_folder_name failed",
                  mysql_queries::update_folder_name(call.server.mysql, folder, user.user_token, name)));
  return SimpleGenericJsonSuccess{};
}

struct SetFolderStarRequest {
  bool has_star;
};

Result<SimpleGenericJsonSuccess, CommonWebError> star_folder(Call& call, PathToken<FolderToken> folder,
                                                             SetFolderStarRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(find_folder(call, folder, user.user_token));
  TRY(log_failure(LogLevel::Warn, "update_folder_has_star failed",
                  mysql_queries::update_folder_has_star(call.server.mysql, folder, user.user_token, request.has_star)));
  return SimpleGenericJsonSuccess{};
}

struct SetFolderColorCodeRequest {
  std::optional<std::string> maybe_color_code;
};

Result<SimpleGenericJsonSuccess, CommonWebError> color_code_folder(Call& call, PathToken<FolderToken> folder,
                                                                   SetFolderColorCodeRequest request) {
  auto user = TRY(require_user_session(call));
  // Trimming comes before the length check: " sixteen letters. " has 18 bytes but passes as 16. A
  // code of blanks only counts as no code and clears the stored one.
  auto color_code = trim_or_empty(request.maybe_color_code);
  TRY(check_color_code(color_code.value_or(""), 16));
  TRY(find_folder(call, folder, user.user_token));
  TRY(log_failure(LogLevel::Warn, "update_folder_color_code failed",
                  mysql_queries::update_folder_color_code(call.server.mysql, folder, user.user_token, color_code)));
  return SimpleGenericJsonSuccess{};
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_folder(Call& call, PathToken<FolderToken> folder) {
  auto user = TRY(require_user_session(call));
  // There is no find_folder here, so a user who deletes someone else's folder is told of success
  // while the folder stays as it is.
  TRY(log_failure(LogLevel::Warn, "soft_delete_folder failed",
                  mysql_queries::soft_delete_folder(call.server.mysql, folder, user.user_token)));
  return SimpleGenericJsonSuccess{};
}

// ---- The cover ----

struct SetFolderCoverImageRequest {
  // If this is absent, the folder loses its custom cover.
  std::optional<MediaFileToken> maybe_media_file_token;
};

struct SetFolderCoverImageSuccessResponse {
  bool success = true;
  // The file that was stored as the cover, which can differ from the requested one; null after the
  // cover was removed.
  std::optional<MediaFileToken> maybe_resolved_cover_media_file_token;
};

// The type is looked at first and the class only for other types. A png of class audio is
// renderable, a gif of class audio isn't, and a gif of class image is.
bool is_renderable(const mysql_queries::MediaFileForCoverCheck& file) {
  switch (file.media_type) {
    case MediaFileType::Jpg:
    case MediaFileType::Png:
    case MediaFileType::Mp4: return true;
    default: return file.media_class == MediaFileClass::Image || file.media_class == MediaFileClass::Video;
  }
}

// Returns the file that is shown as the cover if the user picks this file: its own cover image, or else the file
// itself.
Result<MediaFileToken, CommonWebError> resolve_cover(const Call& call, const MediaFileToken& token,
                                                     const UserToken& user) {
  auto file = TRY(log_failure(LogLevel::Warn, "lookup_media_file_for_cover_check failed",
                              mysql_queries::lookup_media_file_for_cover_check(call.server.mysql, token)));
  // A missing file, another user's file and a file without a creator all get the same error, so
  // the reply doesn't tell which tokens exist.
  if (!file || file->maybe_creator_user_token != user)
    return fail(CommonWebError::bad_input("media file does not exist"));
  // An own cover image wins even if the file is renderable itself. Only one step is taken: a cover
  // of the cover isn't looked up.
  if (file->maybe_cover_image_media_file_token) return *file->maybe_cover_image_media_file_token;
  if (is_renderable(*file)) return token;
  return fail(CommonWebError::bad_input("media file has no cover image and isn't a renderable image or video"));
}

Result<SetFolderCoverImageSuccessResponse, CommonWebError> cover_image_folder(Call& call, PathToken<FolderToken> folder,
                                                                              SetFolderCoverImageRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(find_folder(call, folder, user.user_token));
  // Stays empty if the request names no file, and the update then writes that empty value.
  std::optional<MediaFileToken> cover;
  if (request.maybe_media_file_token)
    cover = TRY(resolve_cover(call, *request.maybe_media_file_token, user.user_token));
  TRY(log_failure(LogLevel::Warn, "update_folder_cover_image failed",
                  mysql_queries::update_folder_cover_image(call.server.mysql, folder, user.user_token, cover)));
  // The token may be moved out only here, after the update has used it.
  return SetFolderCoverImageSuccessResponse{.maybe_resolved_cover_media_file_token = std::move(cover)};
}

}  // namespace

http::Response rename_folder_handler(Call& call) { return answer(call, rename_folder); }
http::Response star_folder_handler(Call& call) { return answer(call, star_folder); }
http::Response color_code_folder_handler(Call& call) { return answer(call, color_code_folder); }
http::Response delete_folder_handler(Call& call) { return answer(call, delete_folder); }
http::Response cover_image_folder_handler(Call& call) { return answer(call, cover_image_folder); }
