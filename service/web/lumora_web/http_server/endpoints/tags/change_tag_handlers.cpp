/*
 * Renames or deletes one tag of the signed-in user. Both functions pass the user token to the
 * query together with the tag token, so another user's tag gets the same 404 as an unknown one.
 * The change runs in a transaction, and its result tells whether there was such a tag.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/tags/tag_input.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct RenameTagRequest {
  std::string new_tag_value;
};

struct RenameTagSuccessResponse {
  bool success = true;
  TagDetails tag;
};

Result<RenameTagSuccessResponse, CommonWebError> rename_tag(Call& call, PathToken<TagToken> tag,
                                                            RenameTagRequest request) {
  // The name is parsed before the session is checked, so an empty name gives a 400 even when
  // signed out. The parser accepts empty text, hence the separate check.
  auto value = TRY(parse_tag_value(request.new_tag_value));
  if (value.tag_value.empty()) return fail(CommonWebError::bad_input("new_tag_value must not be empty"));
  auto user = TRY(require_user_session(call));
  auto renamed = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::rename_tag(transaction, tag, user.user_token, value);
  });
  // Handled by hand and not with log_failure, because a name clash is the user's mistake: it
  // becomes a 400 and is not logged. Names clash regardless of case, so "DOG" conflicts with an
  // existing "Dog".
  if (!renamed) {
    if (renamed.error().is_duplicate()) return fail(CommonWebError::bad_input("you already have a tag with that name"));
    log_warn("rename_tag failed: {}", renamed.error().debug());
    return fail(renamed.error());
  }
  // Reads the tag again after the transaction, because the response also needs its token and use
  // count.
  auto found = TRY(mysql_queries::log_failure(
      LogLevel::Warn, "Tag lookup failed", mysql_queries::get_tag_for_owner(call.server.mysql, tag, user.user_token)));
  if (!*renamed || !found) return fail(CommonWebError::NotFound);
  return RenameTagSuccessResponse{.tag = tag_row_to_details(*found)};
}

struct DeleteTagSuccessResponse {
  bool success = true;
  uint64_t removed_link_count;
};

Result<DeleteTagSuccessResponse, CommonWebError> delete_tag(Call& call, PathToken<TagToken> tag) {
  auto user = TRY(require_user_session(call));
  auto deleted = call.server.mysql.transaction(
      [&](mysql::Transaction& transaction) { return mysql_queries::delete_tag(transaction, tag, user.user_token); });
  auto removed = TRY(mysql_queries::log_failure(LogLevel::Warn, "delete_tag failed", std::move(deleted)));
  // Tests whether there is a count, not its value: a deleted tag that had no links holds 0 and is
  // still a success.
  if (!removed) return fail(CommonWebError::NotFound);
  return DeleteTagSuccessResponse{.removed_link_count = *removed};
}

}  // namespace

http::Response rename_tag_handler(Call& call) { return answer(call, rename_tag); }
http::Response delete_tag_handler(Call& call) { return answer(call, delete_tag); }
