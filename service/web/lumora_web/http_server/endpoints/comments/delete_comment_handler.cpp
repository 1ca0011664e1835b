#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/comments/comments.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::DeleteCommentAs;
using mysql_queries::log_failure;

namespace {

struct DeleteCommentRequest {
  std::optional<bool> as_mod;
};

// Decides whether the user deletes the comment as its author or as a moderator. A moderator who is also the author
// counts as the author, unless the request asks to act as a moderator.
Result<DeleteCommentAs, CommonWebError> deleting_party(const Call& call, const CommentToken& token,
                                                       const SessionUserRecord& user, bool as_moderator) {
  bool is_moderator = user.permissions.can_ban_users;
  if (as_moderator && is_moderator) return DeleteCommentAs::Moderator;
  auto comment =
      TRY(log_failure(LogLevel::Error, "error with query", mysql_queries::get_comment(call.server.mysql, token)));
  if (!comment) return fail(CommonWebError::NotFound);
  if (comment->user_token == user.user_token) return DeleteCommentAs::User;
  if (is_moderator) return DeleteCommentAs::Moderator;
  return fail(CommonWebError::NotAuthorized);
}

Result<SimpleGenericJsonSuccess, SimpleWebError> delete_comment(Call& call, PathToken<CommentToken> comment,
                                                                DeleteCommentRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  auto party = TRY(deleting_party(call, comment, user, request.as_mod.value_or(false)));
  TRY(log_failure(LogLevel::Warn, "error deleting comment",
                  mysql_queries::delete_comment(call.server.mysql, comment, party)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response delete_comment_handler(Call& call) { return answer(call, delete_comment); }
