/*
 * Lists the comments on one entity, without asking for a session. The entity's type and token come
 * from the path; list_comments queries the rows and comment_info turns each into the form that is
 * sent. A failed query becomes an error reply, while an entity without comments gives success with
 * an empty list.
 */
#include "schema/database/mysql_queries/queries/comments/comments.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct CommentInfo {
  CommentToken token;
  UserDetailsLight user;
  std::string comment_markdown, comment_rendered_html;
  DateTime created_at, updated_at;
  // Is sent as null for a comment without an edit time, rather than left out.
  std::optional<DateTime> maybe_edited_at;
  // The author's fields again, for older clients.
  UserToken user_token;
  std::string username, user_display_name, user_gravatar_hash;
  uint8_t default_avatar_index, default_avatar_color_index;
};

struct ListCommentsSuccessResponse {
  bool success = true;
  std::vector<CommentInfo> comments;
};

// Takes the row by value so that its strings can be moved into the result. The user details are
// built first, while those strings are still intact, because the author's fields are sent twice:
// inside user and beside it.
CommentInfo comment_info(mysql_queries::Comment comment) {
  auto user = UserDetailsLight::from_db_fields(comment.user_token, comment.username, comment.user_display_name,
                                               comment.user_gravatar_hash);
  // Copied before user is moved from. The initialisers below run in order, so user has already
  // been given away when the avatar fields are set.
  auto avatar = user.default_avatar;
  return {.token = std::move(comment.token),
          .user = std::move(user),
          .comment_markdown = std::move(comment.comment_markdown),
          .comment_rendered_html = std::move(comment.comment_rendered_html),
          .created_at = comment.created_at,
          .updated_at = comment.updated_at,
          .maybe_edited_at = comment.maybe_edited_at,
          .user_token = std::move(comment.user_token),
          .username = std::move(comment.username),
          .user_display_name = std::move(comment.user_display_name),
          .user_gravatar_hash = std::move(comment.user_gravatar_hash),
          .default_avatar_index = avatar.image_index,
          .default_avatar_color_index = avatar.color_index};
}

Result<ListCommentsSuccessResponse, SimpleWebError> list_comments(Call& call, PathValue<CommentEntityType> type,
                                                                  PathValue<std::string> token) {
  ListCommentsSuccessResponse response;
  for (auto& comment : TRY(mysql_queries::list_comments_for_entity(call.server.mysql, {type, token})))
    response.comments.push_back(comment_info(std::move(comment)));
  return response;
}

}  // namespace

http::Response list_comments_handler(Call& call) { return answer(call, list_comments); }
