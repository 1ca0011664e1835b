/*
 * Lets moderators feature and unfeature items, and lets callers ask whether an item is featured.
 * Both changes run through change_featured_item, which takes the function that makes the change
 * and the action to record. It checks the entity token, then the permission, and then makes the
 * change and the audit entry in one transaction.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/audit_logs/audit_logs.h"
#include "schema/database/mysql_queries/queries/featured_items/featured_items.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/entity_tokens.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct FeaturedItemRequest {
  FeaturedItemEntityType entity_type;
  std::string entity_token;
};

// Featuring a media file also makes it public, in the same transaction and before the item is
// written, so a failed visibility update stops the featuring. For a media file that was private,
// both rows change; other entity types keep their visibility.
Result<void, DatabaseError> feature(mysql::Transaction& transaction, const FeaturedItemEntity& entity) {
  if (entity.type == FeaturedItemEntityType::MediaFile)
    TRY(mysql_queries::update_media_file_visibility_transactional(transaction, MediaFileToken(entity.token),
                                                                  Visibility::Public));
  return mysql_queries::upsert_featured_item(transaction, entity);
}

// Removes just the featured entry. A media file that was made public by featuring stays public.
Result<void, DatabaseError> unfeature(mysql::Transaction& transaction, const FeaturedItemEntity& entity) {
  return mysql_queries::delete_featured_item(transaction, entity);
}

// Makes the change if the caller is a moderator, and records it in the audit log.
Result<SimpleGenericJsonSuccess, CommonWebError> change_featured_item(
    const Call& call, const FeaturedItemRequest& request, AuditLogEntityAction action,
    Result<void, DatabaseError> (*change)(mysql::Transaction&, const FeaturedItemEntity&)) {
  // Runs before the permission check, so a malformed token is reported even to callers who are not
  // moderators.
  TRY(check_entity_token(request.entity_type, request.entity_token));
  // The right to ban users is what marks a moderator here. The check comes before the transaction,
  // so a refused caller changes nothing.
  auto user = TRY(require_permission(call, &RolePermissions::can_ban_users, "not moderator"));
  // The return type is written out because it cannot be deduced from the empty braces at the end.
  auto changed = call.server.mysql.transaction([&](mysql::Transaction& transaction) -> Result<void, DatabaseError> {
    // A failed change leaves the lambda here, before an audit entry is written for it.
    TRY(change(transaction, {request.entity_type, request.entity_token}));
    (void)mysql_queries::insert_audit_log(transaction, {.entity_type = AuditLogEntityType::User,
                                                        .entity_token = user.user_token.text,
                                                        .entity_action = action,
                                                        .maybe_actor_user_token = user.user_token,
                                                        .is_actor_moderator = true,
                                                        .actor_ip_address = get_request_ip(call.request)});
    // Is reached even if the audit entry could not be inserted, since that result is dropped; the
    // change alone decides what the lambda returns.
    return {};
  });
  TRY(log_failure(LogLevel::Warn, "error setting featured", std::move(changed)));
  return SimpleGenericJsonSuccess{};
}

Result<SimpleGenericJsonSuccess, CommonWebError> create_featured_item(Call& call, FeaturedItemRequest request) {
  return change_featured_item(call, request, AuditLogEntityAction::FeaturedItemCreate, feature);
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_featured_item(Call& call, FeaturedItemRequest request) {
  return change_featured_item(call, request, AuditLogEntityAction::FeaturedItemDelete, unfeature);
}

struct GetIsFeaturedItemSuccessResponse {
  bool success = true;
  bool is_featured;
};

// Asks for no session. An item that is not featured is a successful answer with is_featured false,
// while a token that does not fit the type is an error.
Result<GetIsFeaturedItemSuccessResponse, CommonWebError> get_is_featured_item(Call& call,
                                                                              PathValue<FeaturedItemEntityType> type,
                                                                              PathValue<std::string> token) {
  TRY(check_entity_token(*type, *token));
  auto found = mysql_queries::get_is_featured_by_token(call.server.mysql, {type, token});
  auto is_featured = TRY(log_failure(LogLevel::Warn, "MySql error", std::move(found)));
  return GetIsFeaturedItemSuccessResponse{.is_featured = is_featured};
}

}  // namespace

http::Response create_featured_item_handler(Call& call) { return answer(call, create_featured_item); }
http::Response delete_featured_item_handler(Call& call) { return answer(call, delete_featured_item); }
http::Response get_is_featured_item_handler(Call& call) { return answer(call, get_is_featured_item); }
