/*
 * Stores a comment by a signed-in user and announces it in the event feed. The request passes
 * checks of the entity token, the session, the storing limit and slurs, in that order, and the
 * first failure is the reply. Only then is the text trimmed, rendered and inserted, and the new
 * comment's token returned.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/markdown/markdown.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/comments/comments.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct CreateCommentRequest {
  std::string uuid_idempotency_token;
  CommentEntityType entity_type;
  std::string entity_token, comment_markdown;
};

struct CreateCommentSuccessResponse {
  bool success = true;
  CommentToken comment_token;
};

Result<CreateCommentSuccessResponse, SimpleWebError> create_comment(Call& call, CreateCommentRequest request) {
  TRY(check_entity_token(request.entity_type, request.entity_token));
  // This guard also turns away banned users, unlike the one that deleting a comment uses.
  auto user = TRY(require_user_session(call));
  TRY(limit_storing(call, user));
  if (contains_slurs(request.comment_markdown)) return fail(CommonWebError::bad_input("comment contains slurs"));
  // The stored Markdown and the HTML are both made from this trimmed copy, so they match: " *Hi* "
  // is stored as "*Hi*" and rendered from that.
  std::string markdown(trim(request.comment_markdown));
  auto inserted = mysql_queries::insert_comment(call.server.mysql,
                                                {.entity = {request.entity_type, std::move(request.entity_token)},
                                                 .uuid_idempotency_token = std::move(request.uuid_idempotency_token),
                                                 .user_token = user.user_token,
                                                 .comment_markdown = markdown,
                                                 .comment_rendered_html = simple_markdown_to_html(markdown),
                                                 .ip_address = get_request_ip(call.request)});
  // A failed insert ends the request here, so no event is published for a comment that was not
  // stored. The event's own result is dropped, because the comment exists by then.
  auto comment = TRY(mysql_queries::log_failure(LogLevel::Warn, "error inserting comment", std::move(inserted)));
  (void)mysql_queries::publish_firehose_event(call.server.mysql, {.event_type = FirehoseEventType::CommentCreated,
                                                                  .maybe_target_user_token = user.user_token.text,
                                                                  .maybe_created_entity_token = comment.text});
  // The token is moved only now because the event above still reads its text.
  return CreateCommentSuccessResponse{.comment_token = std::move(comment)};
}

}  // namespace

http::Response create_comment_handler(Call& call) { return answer(call, create_comment); }
