/*
 * Lists the signed-in user's media files that have some tag, no tag or one given tag. The three
 * functions differ only in their query and list name; own_media_files does the paging and calls
 * back with the decoded cursor and the limit. Database errors are logged inside the callback and
 * then passed on.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tags/list_media_files_by_tag.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/own_media_files.h"
#include "service/web/lumora_web/http_server/session/guards.h"

using mysql_queries::log_failure;

static Result<OwnMediaFilesSuccessResponse, CommonWebError> list_tagged_media_files(Call& call,
                                                                                    Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  // The name must differ between the lists: a cursor that came from the tagged list is refused by
  // the untagged one as invalid. The callback holds references to user and call, so it must not
  // outlive this function.
  return own_media_files(call, "tags_tagged_mf", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(
        LogLevel::Warn, "list_tagged_media_files_for_user failed",
        mysql_queries::list_tagged_media_files_for_user(call.server.mysql, user.user_token, cursor, limit));
  });
}

static Result<OwnMediaFilesSuccessResponse, CommonWebError> list_untagged_media_files(Call& call,
                                                                                      Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  // The query is limited to the user's own files, so another user gets an empty list here and not
  // an error.
  return own_media_files(call, "tags_untagged_mf", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(
        LogLevel::Warn, "list_untagged_media_files_for_user failed",
        mysql_queries::list_untagged_media_files_for_user(call.server.mysql, user.user_token, cursor, limit));
  });
}

static Result<OwnMediaFilesSuccessResponse, CommonWebError> list_media_files_with_tag(Call& call,
                                                                                      PathToken<TagToken> tag,
                                                                                      Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  // Looks the tag up first, because the list query alone could not tell a foreign or unknown tag
  // from an own tag without files. The former is a 404, the latter an empty page.
  auto found = log_failure(LogLevel::Warn, "Tag lookup failed",
                           mysql_queries::get_tag_for_owner(call.server.mysql, tag, user.user_token));
  // TRY returns a database error as it is; only a lookup that succeeded and found nothing becomes
  // a 404.
  if (!TRY(std::move(found))) return fail(CommonWebError::NotFound);
  return own_media_files(call, "tags_with_tag_mf", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(
        LogLevel::Warn, "list_media_files_with_tag_for_user failed",
        mysql_queries::list_media_files_with_tag_for_user(call.server.mysql, tag, user.user_token, cursor, limit));
  });
}

http::Response list_tagged_media_files_handler(Call& call) { return answer(call, list_tagged_media_files); }
http::Response list_untagged_media_files_handler(Call& call) { return answer(call, list_untagged_media_files); }
http::Response list_media_files_with_tag_handler(Call& call) { return answer(call, list_media_files_with_tag); }
