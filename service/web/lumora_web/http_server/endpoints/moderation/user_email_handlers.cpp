/*
 * Lets a moderator replace a user's email address and read the history of such replacements. A
 * change cleans and checks the new address and finds the user before it opens a transaction. That
 * one transaction then holds the new address, the history row and the staff audit entry. The
 * listing turns a username into a token and pages through that user's history rows.
 */
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using enum LogLevel;

namespace {

struct ModeratorChangeUserEmailRequest {
  std::string user_token, new_email;
};

// Runs inside the transaction of make_audited_change(), which may call it again after a deadlock,
// so it only reads the change and logs its own failures. An address that another account holds is
// the moderator's mistake: it becomes a bad input error with its own message and no warning in the
// log.
Result<void, CommonWebError> change_email(mysql::Transaction& transaction,
                                          const mysql_queries::NewUserEmailChange& change) {
  if (auto updated = mysql_queries::update_email(transaction, change.user_token, change.new_email, change.ip_address);
      !updated) {
    if (updated.error().is_already_in_use()) return fail(CommonWebError::bad_input(updated.error().display()));
    log_warn("Error updating user email: {}", updated.error().display());
    return fail(updated.error());
  }
  // An error here fails the whole transaction, so the address can't change without a history row.
  return log_failure(Warn, "Failed to insert user_email_changes row", insert_user_email_change(transaction, change));
}

Result<SimpleGenericJsonSuccess, CommonWebError> moderator_change_user_email(Call& call,
                                                                             ModeratorChangeUserEmailRequest request) {
  auto moderator = TRY(require_moderator(call));
  auto address = clean_email_address(request.new_email);
  if (auto fault = validate_email_address_format(address))
    return fail(CommonWebError::bad_input(fmt::format("bad email: {}", *fault)));
  // The kind is fixed, so a username in this field finds nobody: "ann" gives a 404, while "
  // user_ann " is trimmed and works.
  UserLookup lookup(UserLookup::Token, request.user_token);
  auto user = TRY(log_failure(Warn, "Target user lookup failed", look_up_user(call.server.mysql, lookup)));
  if (!user) {
    log_warn("Target user not found: {}", lookup.text);
    return fail(CommonWebError::NotFound);
  }

  log_info("Moderator {} changing email for user {}.", moderator.user_token, user->user_token);
  auto action = staff_action(call, moderator, StaffAuditAction::ChangeUserEmail, user->user_token);
  // The IP address comes from the audit entry, so both records name the same one. The new address
  // is moved into the change, so `address` must not be read after this.
  mysql_queries::NewUserEmailChange change{.user_token = user->user_token,
                                           .old_email = user->email_address,
                                           .new_email = std::move(address),
                                           .ip_address = action.staff_ip_address,
                                           .maybe_changed_by_user_token = moderator.user_token};
  // The change is captured by reference and stays constant, so a rerun writes the same values. TRY
  // returns on failure, before the line that logs success.
  TRY(make_audited_change(call, action,
                          [&](mysql::Transaction& transaction) { return change_email(transaction, change); }));
  log_info("Email changed for user {} by moderator {}.", user->user_token, moderator.user_token);
  return SimpleGenericJsonSuccess{};
}

struct ModeratorListUserEmailChangesSuccessResponse {
  bool success = true;
  std::vector<mysql_queries::UserEmailChangeRow> changes;
  std::optional<std::string> maybe_cursor;
};

Result<ModeratorListUserEmailChangesSuccessResponse, CommonWebError> moderator_list_email_address_changes_for_user(
    Call& call, PathValue<std::string> typed_username, Query<OwnListParams> query) {
  TRY(require_moderator(call));
  const auto& mysql = call.server.mysql;
  // Usernames are looked up in lower case and without outer spaces, so " ANN" in the path finds
  // "ann".
  auto username = to_lower(trim(*typed_username));
  auto user = TRY(log_failure(Warn, "Failed to resolve username " + username,
                              mysql_queries::get_user_token_by_username(mysql, username)));
  if (!user) {
    log_warn("User not found: {}", username);
    return fail(CommonWebError::NotFound);
  }
  // own_list() supplies the cursor and the limit, and this function adds the user, so paging can't
  // leave that user's rows.
  auto page = TRY(own_list(call, "modemchg", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(Warn, "Failed to list email changes for user " + username,
                       mysql_queries::list_user_email_changes_for_user(mysql, user->text, cursor, limit));
  }));
  return ModeratorListUserEmailChangesSuccessResponse{.changes = std::move(page.rows),
                                                      .maybe_cursor = std::move(page.maybe_cursor)};
}

}  // namespace

http::Response moderator_change_user_email_handler(Call& call) { return answer(call, moderator_change_user_email); }
http::Response moderator_list_email_address_changes_for_user_handler(Call& call) {
  return answer(call, moderator_list_email_address_changes_for_user);
}
