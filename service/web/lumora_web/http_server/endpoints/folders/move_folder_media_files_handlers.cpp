#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct BulkFolderMediaFilesRequest {
  std::vector<MediaFileToken> media_file_tokens;
};

// ---- Adding to a folder ----

struct BulkAddFolderMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileToken> accepted_media_file_tokens;
};

Result<BulkAddFolderMediaFilesSuccessResponse, CommonWebError> bulk_add_folder_media_files(
    Call& call, PathToken<FolderToken> folder, BulkFolderMediaFilesRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(refuse_too_many(request.media_file_tokens.size(), "media files"));
  TRY(find_folder(call, folder, user.user_token));
  auto added = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::add_folder_media_files(transaction, folder, request.media_file_tokens);
  });
  auto accepted = TRY(log_failure(LogLevel::Warn, "add_folder_media_files failed", std::move(added)));
  return BulkAddFolderMediaFilesSuccessResponse{.accepted_media_file_tokens = std::move(accepted)};
}

// ---- Removing from a folder ----

struct BulkRemoveFolderMediaFilesSuccessResponse {
  bool success = true;
  uint64_t removed_count;
};

Result<BulkRemoveFolderMediaFilesSuccessResponse, CommonWebError> bulk_remove_folder_media_files(
    Call& call, PathToken<FolderToken> folder, BulkFolderMediaFilesRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(refuse_too_many(request.media_file_tokens.size(), "media files"));
  TRY(find_folder(call, folder, user.user_token));
  auto removed = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::remove_folder_media_files(transaction, folder, request.media_file_tokens);
  });
  auto count = TRY(log_failure(LogLevel::Warn, "remove_folder_media_files failed", std::move(removed)));
  return BulkRemoveFolderMediaFilesSuccessResponse{.removed_count = count};
}

// ---- Moving between folders ----

struct BulkMoveFolderMediaFilesRequest {
  FolderToken source_folder;
  std::vector<MediaFileToken> media_file_tokens;
};

struct BulkMoveFolderMediaFilesSuccessResponse {
  bool success = true;
  uint64_t removed_from_source_count = 0, added_to_destination_count = 0;
  std::vector<MediaFileToken> accepted_media_file_tokens;
};

Result<BulkMoveFolderMediaFilesSuccessResponse, CommonWebError> bulk_move_folder_media_files(
    Call& call, PathToken<FolderToken> destination, BulkMoveFolderMediaFilesRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(refuse_too_many(request.media_file_tokens.size(), "media files"));
  if (request.source_folder == *destination) return BulkMoveFolderMediaFilesSuccessResponse{};
  TRY(find_folder(call, destination, user.user_token));
  TRY(find_folder(call, request.source_folder, user.user_token,
                  CommonWebError::bad_input("source folder does not exist")));
  auto moved = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::move_folder_media_files(transaction, request.source_folder, destination,
                                                  request.media_file_tokens);
  });
  auto files = TRY(log_failure(LogLevel::Warn, "move_folder_media_files failed", std::move(moved)));
  return BulkMoveFolderMediaFilesSuccessResponse{.removed_from_source_count = files.removed_from_source_count,
                                                 .added_to_destination_count = files.added_to_destination_count,
                                                 .accepted_media_file_tokens = std::move(files.accepted)};
}

}  // namespace

http::Response bulk_add_folder_media_files_handler(Call& call) { return answer(call, bulk_add_folder_media_files); }
http::Response bulk_remove_folder_media_files_handler(Call& call) {
  return answer(call, bulk_remove_folder_media_files);
}
http::Response bulk_move_folder_media_files_handler(Call& call) { return answer(call, bulk_move_folder_media_files); }
