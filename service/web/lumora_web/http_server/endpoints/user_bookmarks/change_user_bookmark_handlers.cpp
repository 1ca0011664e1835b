/*
 * Creates and removes bookmarks for the signed-in user and keeps the entity's bookmark statistics
 * in step. Each change runs in one transaction: it reads the existing bookmark with a lock, writes
 * the new state and reports an event only if the state really changed. Removed bookmarks keep
 * their row and token, so that creating one again revives it.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/entity_stats/entity_stats.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::BookmarkEvent;
using mysql_queries::get_user_bookmark_transactional_locking;
using mysql_queries::log_failure;

namespace {

// Must run in the transaction that changes the bookmark, so that a failure undoes both. Entities
// for which counted_entity returns nothing have no statistics, and that counts as success.
Result<void, DatabaseError> count(mysql::Transaction& transaction, const UserBookmarkEntityToken& entity,
                                  BookmarkEvent event) {
  auto counted = mysql_queries::counted_entity(entity);
  if (counted) TRY(mysql_queries::upsert_entity_stats_on_bookmark_event(transaction, *counted, event));
  return {};
}

// ---- Creating a bookmark ----

struct CreateUserBookmarkRequest {
  std::string entity_token;
  UserBookmarkEntityType entity_type;
};

struct CreateUserBookmarkSuccessResponse {
  bool success = true;
  UserBookmarkToken user_bookmark_token;
  uint64_t new_bookmark_count_for_entity;
};

// If the user has bookmarked the entity before, returns the token of that bookmark.
Result<UserBookmarkToken, DatabaseError> bookmark(mysql::Transaction& transaction, const UserToken& user,
                                                  const UserBookmarkEntityToken& entity) {
  // The state has to be read before the upsert, which would otherwise hide whether the bookmark
  // was new or deleted.
  auto before = TRY(get_user_bookmark_transactional_locking(transaction, user, entity));
  auto token = before ? before->token : UserBookmarkToken::generate();
  TRY(mysql_queries::upsert_user_bookmark(transaction, token, user, entity));
  // Repeating a request must not count twice. Creating, creating again, removing and creating once
  // more reports Created only for the first and last of the three creations, all with the same
  // token.
  if (!before || before->deleted_at) TRY(count(transaction, entity, BookmarkEvent::Created));
  return token;
}

Result<CreateUserBookmarkSuccessResponse, SimpleWebError> create_user_bookmark(Call& call,
                                                                               CreateUserBookmarkRequest request) {
  // Checked before the session, so a token that doesn't fit its type is refused for signed-out
  // users too.
  TRY(check_entity_token(request.entity_type, request.entity_token));
  auto user = TRY(require_user_session_even_if_banned(call));
  const UserBookmarkEntityToken entity{request.entity_type, request.entity_token};
  auto created = call.server.mysql.transaction(
      [&](mysql::Transaction& transaction) { return bookmark(transaction, user.user_token, entity); });
  auto token = TRY(log_failure(LogLevel::Warn, "error upserting user_bookmark", std::move(created)));
  // Read after the transaction has ended, so the number may include changes that other users made
  // in the meantime.
  auto count = TRY(mysql_queries::get_total_bookmark_count_for_entity(call.server.mysql, entity));
  return CreateUserBookmarkSuccessResponse{.user_bookmark_token = std::move(token),
                                           .new_bookmark_count_for_entity = count};
}

// ---- Removing a bookmark ----

struct DeleteUserBookmarkRequest {
  std::optional<bool> as_mod;  // older clients send it, but moderators can't remove bookmarks of other users
};

// Returns false only if no bookmark has this token, which the caller turns into a 404.
Result<bool, DatabaseError> remove_bookmark(mysql::Transaction& transaction, const UserToken& user,
                                            const UserBookmarkToken& token) {
  auto before = TRY(get_user_bookmark_transactional_locking(transaction, token));
  if (!before) return false;
  TRY(mysql_queries::delete_user_bookmark(transaction, token, user));
  // A bookmark that was already deleted or belongs to someone else reports no event, so the count
  // can't drop twice for one bookmark. The request still succeeds.
  if (before->user_token == user && !before->deleted_at)
    TRY(count(transaction, {before->entity_type, before->entity_token}, BookmarkEvent::Removed));
  return true;
}

Result<SimpleGenericJsonSuccess, SimpleWebError> delete_user_bookmark(Call& call, PathToken<UserBookmarkToken> token,
                                                                      DeleteUserBookmarkRequest) {
  auto user = TRY(require_user_session_even_if_banned(call));
  auto removed = call.server.mysql.transaction(
      [&](mysql::Transaction& transaction) { return remove_bookmark(transaction, user.user_token, token); });
  // TRY passes on a database error, while the negation handles a plain false, so the two failures
  // stay apart.
  if (!TRY(log_failure(LogLevel::Warn, "error deleting user_bookmark", std::move(removed))))
    return fail(CommonWebError::NotFound);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response create_user_bookmark_handler(Call& call) { return answer(call, create_user_bookmark); }
http::Response delete_user_bookmark_handler(Call& call) { return answer(call, delete_user_bookmark); }
