#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/folders/folder_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct BulkSubfoldersRequest {
  std::vector<FolderToken> subfolder_tokens;
};

struct BulkAddSubfoldersSuccessResponse {
  bool success = true;
  std::vector<FolderToken> accepted_subfolder_tokens;
};

struct BulkRemoveSubfoldersSuccessResponse {
  bool success = true;
  uint64_t removed_count;
};

Result<BulkAddSubfoldersSuccessResponse, CommonWebError> bulk_add_subfolders(Call& call, PathToken<FolderToken> parent,
                                                                             BulkSubfoldersRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(refuse_too_many(request.subfolder_tokens.size(), "subfolders"));
  auto moved = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::add_subfolders(transaction, parent, user.user_token, request.subfolder_tokens);
  });
  auto accepted = TRY(log_failure(LogLevel::Warn, "add_subfolders failed", std::move(moved)));
  if (!accepted) return fail(CommonWebError::NotFound);
  return BulkAddSubfoldersSuccessResponse{.accepted_subfolder_tokens = *std::move(accepted)};
}

Result<BulkRemoveSubfoldersSuccessResponse, CommonWebError> bulk_remove_subfolders(Call& call,
                                                                                   PathToken<FolderToken> parent,
                                                                                   BulkSubfoldersRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(refuse_too_many(request.subfolder_tokens.size(), "subfolders"));
  // One statement needs no transaction, but a transaction is run again after a deadlock.
  auto removed = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::bulk_clear_parent_folder(transaction, parent, user.user_token, request.subfolder_tokens);
  });
  auto count = TRY(log_failure(LogLevel::Warn, "bulk_clear_parent_folder failed", std::move(removed)));
  return BulkRemoveSubfoldersSuccessResponse{.removed_count = count};
}

}  // namespace

http::Response bulk_add_subfolders_handler(Call& call) { return answer(call, bulk_add_subfolders); }
http::Response bulk_remove_subfolders_handler(Call& call) { return answer(call, bulk_remove_subfolders); }
