#pragma once
// Users' comments on entities. A deleted comment is no longer listed, but keeps its row.
#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewComment {
  CommentEntityToken entity;
  std::string uuid_idempotency_token;
  UserToken user_token;
  std::string comment_markdown;
  std::string comment_rendered_html;
  std::string ip_address;
};
Result<CommentToken, DatabaseError> insert_comment(Transactor db, const NewComment& comment);

struct Comment {
  CommentToken token;
  CommentEntityType entity_type;
  std::string entity_token;
  UserToken user_token;
  std::string username;
  std::string user_display_name;
  std::string user_gravatar_hash;
  std::string comment_markdown;
  std::string comment_rendered_html;
  std::string creator_ip_address;
  std::string editor_ip_address;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> maybe_edited_at;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
  std::optional<DateTime> object_owner_deleted_at;
};
// Returns deleted comments, too.
Result<std::optional<Comment>, DatabaseError> get_comment(Transactor db, const CommentToken& token);
// Returns the 50 newest comments that aren't deleted, newest first.
Result<std::vector<Comment>, DatabaseError> list_comments_for_entity(Transactor db, const CommentEntityToken& entity);

enum class DeleteCommentAs : uint8_t { User, Moderator, ObjectOwner };
Result<void, DatabaseError> delete_comment(Transactor db, const CommentToken& token, DeleteCommentAs party);

}  // namespace mysql_queries
