/*
 * Lists tags in three ways: all tags of the signed-in user page by page, those of one file, and
 * those of many files at once. The first and the last need a session, while the tags of one file
 * can be read without one unless the file is private. A single file that may not be seen is a 404,
 * but the bulk request returns an entry without tags for it, so its answer has one entry for each
 * distinct token.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/strip_trailing_spaces.h"
#include "service/web/lumora_web/http_server/endpoints/tags/tag_input.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

// ---- The tags of a user ----

struct ListTagsSuccessResponse {
  bool success = true;
  std::vector<TagDetails> tags;
  std::optional<std::string> maybe_cursor;
};

Result<ListTagsSuccessResponse, CommonWebError> list_tags(Call& call, Query<OwnListParams> query) {
  auto user = TRY(require_user_session(call));
  // own_list turns the text cursor of the request into the number for the query and makes the next
  // cursor from the page; a null maybe_cursor in the answer means the last page.
  auto page = TRY(own_list(call, "tags_list", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "list_tags_for_user failed",
                       mysql_queries::list_tags_for_user(call.server.mysql, user.user_token, cursor, limit));
  }));
  return ListTagsSuccessResponse{.tags = tag_rows_to_details(page.rows), .maybe_cursor = std::move(page.maybe_cursor)};
}

// ---- The tags of a file ----

struct ListMediaFileTagsSuccessResponse {
  bool success = true;
  std::vector<TagDetails> tags;
};

// Decides from the file alone where it can and looks for a session only if the file is private. An
// error means that a lookup failed, not that access is denied.
Result<bool, CommonWebError> may_see_tags(const Call& call, const MediaFileToken& token) {
  auto file = TRY(log_failure(LogLevel::Warn, "Media file access lookup failed",
                              mysql_queries::get_media_file_access_fields(call.server.mysql, token)));
  // Deleted files end here too, so even their creator gets a 404.
  if (!file) return false;
  if (file->creator_set_visibility != Visibility::Private) return true;
  // Finds a session without requiring one: a signed-out caller must get false, and thus a 404,
  // where require_user_session would answer 401.
  auto user = TRY(find_user_session(call));
  return user && user->user_token == file->maybe_creator_user_token;
}

Result<ListMediaFileTagsSuccessResponse, CommonWebError> list_media_file_tags(Call& call,
                                                                              PathToken<MediaFileToken> file) {
  if (!TRY(may_see_tags(call, file))) return fail(CommonWebError::NotFound);
  auto tags = TRY(log_failure(LogLevel::Warn, "list_tags_for_media_file failed",
                              mysql_queries::list_tags_for_media_file(call.server.mysql, file)));
  return ListMediaFileTagsSuccessResponse{.tags = tag_rows_to_details(tags)};
}

// ---- The tags of many files ----

struct BulkListMediaFileTagsRequest {
  // Kept as plain text, so that the response can return each token exactly as the client wrote it.
  std::vector<std::string> media_file_tokens;
};

struct MediaFileTagsEntry {
  std::string media_file_token;  // as in the request
  std::vector<TagDetails> tags;
};

struct BulkListMediaFileTagsSuccessResponse {
  bool success = true;
  std::vector<MediaFileTagsEntry> media_files;
};

Result<BulkListMediaFileTagsSuccessResponse, CommonWebError> bulk_list_media_file_tags(
    Call& call, BulkListMediaFileTagsRequest request) {
  // Counts the tokens as sent, before duplicates are removed: 501 copies of "m_1" are refused.
  TRY(refuse_too_many(request.media_file_tokens.size(), "media files"));
  auto user = TRY(require_user_session(call));
  auto requested = without_duplicates(std::move(request.media_file_tokens));
  // Runs parallel to requested: files[i] is the token of requested[i] without trailing spaces. The
  // loop at the end relies on this, so neither may be reordered or filtered alone.
  std::vector<MediaFileToken> files;
  for (const auto& text : requested) files.emplace_back(mysql_queries::strip_trailing_spaces(text));
  auto visible =
      TRY(log_failure(LogLevel::Warn, "filter_visible_media_file_tokens failed",
                      mysql_queries::filter_visible_media_file_tokens(call.server.mysql, user.user_token, files)));
  auto pairs = TRY(log_failure(LogLevel::Warn, "bulk_list_tags_for_media_files failed",
                               mysql_queries::bulk_list_tags_for_media_files(call.server.mysql, visible)));
  // Sorts all pairs together by name. Handing them out in this order leaves each file's list
  // sorted as well: beta, Alpha, alpha2 becomes Alpha, alpha2, beta.
  std::ranges::stable_sort(pairs, {}, &mysql_queries::MediaFileTagPairRow::tag_value_lowercase);

  std::map<MediaFileToken, std::vector<TagDetails>> tags;
  for (const auto& pair : pairs) tags[pair.media_file_token].push_back(tag_row_to_details(pair));
  BulkListMediaFileTagsSuccessResponse response;
  // Indexing the map creates an empty list for files that are hidden, unknown or untagged, so they
  // look alike. The list is copied, not moved, because two requested texts that differ only in
  // trailing spaces share one token.
  for (size_t i = 0; i < files.size(); ++i) response.media_files.push_back({requested[i], tags[files[i]]});
  return response;
}

}  // namespace

http::Response list_tags_handler(Call& call) { return answer(call, list_tags); }
http::Response list_media_file_tags_handler(Call& call) { return answer(call, list_media_file_tags); }
http::Response bulk_list_media_file_tags_handler(Call& call) { return answer(call, bulk_list_media_file_tags); }
