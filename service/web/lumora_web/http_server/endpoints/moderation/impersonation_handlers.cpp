// Endpoints with which staff get a one-time password to sign in as a user, and list the requests for such passwords.
#include "lib/random/random.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_log_page.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using enum LogLevel;

namespace {

struct ModerationImpersonateRequest {
  std::optional<std::string> username, user_token, email_address, username_email_or_token;
};

struct ModerationImpersonateSuccessResponse {
  bool success = true;
  std::string password_token;
};

UserLookup classify_ambiguous_lookup(std::string_view text) {
  if (text.contains('@')) return {UserLookup::Email, text};
  return {is_user_token(trim(text)) ? UserLookup::Token : UserLookup::Username, text};
}

Result<UserLookup, CommonWebError> resolve_lookup_strategy(const ModerationImpersonateRequest& request) {
  std::vector<UserLookup> lookups;
  if (request.username) lookups.emplace_back(UserLookup::Username, *request.username);
  if (request.user_token) lookups.emplace_back(UserLookup::Token, *request.user_token);
  if (request.email_address) lookups.emplace_back(UserLookup::Email, *request.email_address);
  if (request.username_email_or_token) lookups.push_back(classify_ambiguous_lookup(*request.username_email_or_token));
  if (lookups.empty())
    return fail(
        CommonWebError::bad_input("Provide one of: username, user_token, email_address, or username_email_or_token"));
  if (lookups.size() > 1) return fail(CommonWebError::bad_input("Only one lookup field should be provided"));
  return lookups.front();
}

Result<ModerationImpersonateSuccessResponse, CommonWebError> moderator_user_session_impersonation_request(
    Call& call, ModerationImpersonateRequest request) {
  auto moderator = TRY(require_moderator(call));
  auto lookup = TRY(resolve_lookup_strategy(request));
  log_info("Moderator {} requesting impersonation: {}", moderator.user_token, lookup.debug());
  auto user = TRY(log_failure(Warn, "User lookup error", look_up_user(call.server.mysql, lookup)));
  if (!user) {
    log_warn("User not found for impersonation lookup: {}", lookup.debug());
    return fail(CommonWebError::NotFound);
  }
  if (user->is_banned) {
    log_warn("Moderator {} tried to impersonate banned user {}", moderator.user_token, user->user_token);
    return fail(CommonWebError::bad_input("Target user is banned"));
  }

  auto action = staff_action(call, moderator, StaffAuditAction::ImpersonateUserRequest, user->user_token);
  mysql_queries::NewUserImpersonationRequest ticket{.impersonated_user_token = user->user_token,
                                                    .impersonator_user_token = moderator.user_token,
                                                    .secret = crockford_entropy_lower(16),
                                                    .ip_address = action.staff_ip_address,
                                                    .expires_at = utc_now() + std::chrono::minutes(20)};
  TRY(make_audited_change(call, action, [&](mysql::Transaction& transaction) {
    return log_failure(Warn, "Failed to insert impersonation request",
                       insert_user_impersonation_request(transaction, ticket));
  }));
  log_info("Impersonation request created: moderator={} target_user={} target_username={}", moderator.user_token,
           user->user_token, user->username);
  return ModerationImpersonateSuccessResponse{.password_token = std::move(ticket.secret)};
}

struct ListImpersonationRequestsSuccessResponse {
  bool success = true;
  std::vector<mysql_queries::UserImpersonationRequestResponse> impersonation_requests;
  std::optional<std::string> maybe_cursor;
};

Result<ListImpersonationRequestsSuccessResponse, CommonWebError> list_requests(
    const Call& call, const std::optional<UserToken>& maybe_target, const OwnListParams& params) {
  TRY(require_moderator(call));
  auto fetch = [&](std::optional<uint64_t> cursor, uint32_t limit) {
    const auto& mysql = call.server.mysql;
    return log_failure(
        Warn, "Failed to list impersonation requests",
        maybe_target ? mysql_queries::list_user_impersonation_requests_for_user(mysql, *maybe_target, cursor, limit)
                     : mysql_queries::list_user_impersonation_requests(mysql, cursor, limit));
  };
  auto page = TRY(staff_log_page(call, maybe_target ? "moduserimp" : "modallimp", params, fetch));
  return ListImpersonationRequestsSuccessResponse{.impersonation_requests = std::move(page.rows),
                                                  .maybe_cursor = std::move(page.maybe_cursor)};
}

auto list_all_requests(Call& call, Query<OwnListParams> query) { return list_requests(call, std::nullopt, *query); }

auto list_requests_for_user(Call& call, PathToken<UserToken> user, Query<OwnListParams> query) {
  return list_requests(call, *user, *query);
}

}  // namespace

http::Response moderator_user_session_impersonation_request_handler(Call& call) {
  return answer(call, moderator_user_session_impersonation_request);
}
http::Response moderator_list_user_session_impersonation_requests_handler(Call& call) {
  return answer(call, list_all_requests);
}
http::Response moderator_list_user_session_impersonation_requests_for_user_handler(Call& call) {
  return answer(call, list_requests_for_user);
}
