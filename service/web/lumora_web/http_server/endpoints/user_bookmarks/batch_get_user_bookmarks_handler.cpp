/*
 * Tells a client which of the given entities the signed-in user has bookmarked. The user's rows
 * are read in one query into a map, and the reply is then built from the request's tokens, so that
 * each distinct token gets an answer whether or not a row exists. Signed-out users get the same
 * form of reply, with nothing bookmarked.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"
#include "schema/database/mysql_queries/strip_trailing_spaces.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct BatchGetUserBookmarksQueryParams {
  std::vector<std::string> tokens;
};

struct BookmarkRow {
  std::string entity_token;
  UserBookmarkEntityType entity_type;
  bool is_bookmarked = false;
  std::optional<UserBookmarkToken> maybe_bookmark_token;
};

struct BatchGetUserBookmarksResponse {
  bool success = true;
  std::vector<BookmarkRow> bookmarks;
};

struct BatchGetUserBookmarksError {
  CommonWebError cause;
  // Lets TRY turn whatever converts to CommonWebError into this error type.
  template <std::convertible_to<CommonWebError> E>
  BatchGetUserBookmarksError(E&& error) : cause(std::forward<E>(error)) {}

  // The client sees the same bare JSON string and 500 for each cause; the cause itself goes to the
  // log.
  http::Response error_response() const { return with_logged_cause(json_response(R"("ServerError")", 500), cause); }
};

Result<BatchGetUserBookmarksResponse, BatchGetUserBookmarksError> batch_get_user_bookmarks(
    Call& call, Query<BatchGetUserBookmarksQueryParams> query) {
  std::map<std::string, BookmarkRow> bookmarks;
  if (auto user = TRY(find_user_session(call))) {
    const std::set<std::string> tokens(query->tokens.begin(), query->tokens.end());
    auto found = mysql_queries::batch_get_user_bookmarks(call.server.mysql, user->user_token, tokens);
    for (auto& row : TRY(mysql_queries::log_failure(LogLevel::Warn, "Query error", std::move(found)))) {
      // Keys lose their trailing spaces here and in the lookup below, so a request for "x " finds
      // the row of "x".
      auto& bookmark =
          bookmarks[mysql_queries::strip_trailing_spaces(row.entity_token)] = {row.entity_token, row.entity_type};
      // A removed bookmark still has a row, marked by maybe_deleted_at. It is reported as not
      // bookmarked and without its token.
      bookmark.is_bookmarked = !row.maybe_deleted_at;
      if (bookmark.is_bookmarked) bookmark.maybe_bookmark_token = std::move(row.token);
    }
  }
  BatchGetUserBookmarksResponse response;
  for (const auto& token : without_duplicates(query->tokens)) {
    auto found = bookmarks.find(mysql_queries::strip_trailing_spaces(token));
    // Without a row, the type of the entity can only be guessed from the token.
    response.bookmarks.push_back(found != bookmarks.end()
                                     ? found->second
                                     : BookmarkRow{token, guess_entity_type<UserBookmarkEntityType>(token)});
    response.bookmarks.back().entity_token = token;  // as in the request
  }
  return response;
}

}  // namespace

http::Response batch_get_user_bookmarks_handler(Call& call) { return answer(call, batch_get_user_bookmarks); }
