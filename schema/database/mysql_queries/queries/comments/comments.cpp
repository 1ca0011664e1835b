/*
 * Stores, reads and marks comments as deleted. Both reads share one SELECT that joins the author's
 * user row, and they supply what follows WHERE. Deleting stamps one of three time columns,
 * depending on who deletes; the listing requires all three to be NULL, while the lookup by token
 * ignores them.
 */
#include "schema/database/mysql_queries/queries/comments/comments.h"

#include "schema/database/mysql_queries/log_failure.h"

namespace mysql_queries {

Result<CommentToken, DatabaseError> insert_comment(Transactor db, const NewComment& comment) {
  auto token = CommentToken::generate();
  // The address is bound twice, because the creator of a new comment also counts as its first
  // editor.
  TRY(db.execute(R"(
      INSERT INTO comments
      SET
        token = ?,
        uuid_idempotency_token = ?,
        user_token = ?,
        entity_type = ?,
        entity_token = ?,
        comment_markdown = ?,
        comment_rendered_html = ?,
        creator_ip_address = ?,
        editor_ip_address = ?)",
                 token, comment.uuid_idempotency_token, comment.user_token, comment.entity.type, comment.entity.token,
                 comment.comment_markdown, comment.comment_rendered_html, comment.ip_address, comment.ip_address));
  return token;
}

// `condition` becomes part of the SQL, so values belong in `?` placeholders; it may also carry
// ORDER BY and LIMIT. The inner join drops a comment whose author has no row in `users`, even when
// it is looked up by its token.
static std::string select_where(std::string_view condition) {
  return fmt::format(R"(
      SELECT
        c.token,
        c.entity_type,
        c.entity_token,
        c.user_token,
        u.username,
        u.display_name AS user_display_name,
        u.email_gravatar_hash AS user_gravatar_hash,
        c.comment_markdown,
        c.comment_rendered_html,
        c.creator_ip_address,
        c.editor_ip_address,
        c.created_at,
        c.updated_at,
        c.edited_at AS maybe_edited_at,
        c.user_deleted_at,
        c.mod_deleted_at,
        c.object_owner_deleted_at
      FROM comments AS c
      JOIN users AS u ON c.user_token = u.token
      WHERE {})",
                     condition);
}

Result<std::optional<Comment>, DatabaseError> get_comment(Transactor db, const CommentToken& token) {
  return db.fetch_optional<Comment>(select_where("c.token = ?"), token);
}

// Newest means the highest row id, not the latest `created_at`.
Result<std::vector<Comment>, DatabaseError> list_comments_for_entity(Transactor db, const CommentEntityToken& entity) {
  auto found = db.fetch_all<Comment>(select_where(R"(
        c.entity_type = ?
        AND c.entity_token = ?
        AND c.user_deleted_at IS NULL
        AND c.mod_deleted_at IS NULL
        AND c.object_owner_deleted_at IS NULL
      ORDER BY c.id DESC
      LIMIT 50)"),
                                     entity.type, entity.token);
  return log_failure(LogLevel::Warn, "list comments db error", std::move(found));
}

// A column name can't be bound to a placeholder, so it is chosen here from constants. A value
// outside the enum aborts before any SQL is built.
static std::string_view deletion_column(DeleteCommentAs party) {
  switch (party) {
    case DeleteCommentAs::User: return "user_deleted_at";
    case DeleteCommentAs::Moderator: return "mod_deleted_at";
    case DeleteCommentAs::ObjectOwner: return "object_owner_deleted_at";
  }
  std::abort();
}

// The other two deletion columns keep their values, so the row records each party's deletion
// separately. An unknown token matches no row and still counts as success.
Result<void, DatabaseError> delete_comment(Transactor db, const CommentToken& token, DeleteCommentAs party) {
  TRY(db.execute(fmt::format("UPDATE comments SET {} = CURRENT_TIMESTAMP, version = version + 1 WHERE token = ?",
                             deletion_column(party)),
                 token));
  return {};
}

}  // namespace mysql_queries
