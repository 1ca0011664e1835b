/*
 * Lists the signed-in caller's own uploads of the media type named in the path, newest first as
 * the query's name promises, with answer() turning the result or the error into the response.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_uploads/media_uploads.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct ListUserMediaUploadsOfTypeSuccessResponse {
  bool success = true;
  std::vector<mysql_queries::MediaUploadRecord> uploads;
};

Result<ListUserMediaUploadsOfTypeSuccessResponse, CommonWebError> list_user_media_uploads_of_type(
    Call& call, PathValue<MediaUploadType> type) {
  auto user = TRY(find_user_session_extended(call));
  // A failed session lookup has already left through TRY. This line handles callers without a
  // session, so user can be dereferenced below.
  if (!user) return fail(CommonWebError::NotAuthorized);
  auto uploads = TRY(mysql_queries::log_failure(
      LogLevel::Warn, "Query error",
      mysql_queries::reverse_list_user_media_uploads_of_type(call.server.mysql, user->user_token, type)));
  return ListUserMediaUploadsOfTypeSuccessResponse{.uploads = std::move(uploads)};
}

}  // namespace

http::Response list_user_media_uploads_of_type_handler(Call& call) {
  return answer(call, list_user_media_uploads_of_type);
}
