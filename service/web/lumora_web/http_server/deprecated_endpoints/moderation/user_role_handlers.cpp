// Endpoints for roles and the users who have them. Staff who may ban users can assign any role to any user.
#include "lib/webrig_helpers/response_serializers.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::UserRoleForList;

namespace {

struct ListUserRolesResponse {
  bool success = true;
  std::vector<UserRoleForList> user_roles;
};

// Returns the same list that set_user_role checks against, so each slug shown here is one that can
// be assigned. The records of the query are the response, so a change to UserRoleForList can
// change what clients receive.
Result<ListUserRolesResponse, CommonWebError> list_user_roles(Call& call) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to view user roles"));
  auto roles =
      TRY(log_failure(LogLevel::Warn, "Error querying user roles", mysql_queries::list_user_roles(call.server.mysql)));
  return ListUserRolesResponse{.user_roles = std::move(roles)};
}

struct ListStaffResponse {
  bool success = true;
  std::vector<mysql_queries::StaffRecordForList> staff;
};

Result<ListStaffResponse, CommonWebError> list_staff(Call& call) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to list staff"));
  auto staff = TRY(log_failure(LogLevel::Error, "list staff db error", mysql_queries::list_staff(call.server.mysql)));
  return ListStaffResponse{.staff = std::move(staff)};
}

struct SetUserRoleRequest {
  std::string user_role_slug;
};

// New staff get their permissions when their cached sessions expire. Sessions of staff are not cached.
Result<SimpleGenericJsonSuccess, CommonWebError> set_user_role(Call& call, PathValue<std::string> username,
                                                               SetUserRoleRequest request) {
  // The session is kept because lock_user_as_staff needs to know who makes the change.
  auto caller =
      TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to change user roles"));
  const auto& mysql = call.server.mysql;
  auto roles = TRY(log_failure(LogLevel::Warn, "error listing roles", mysql_queries::list_user_roles(mysql)));
  // Valid roles are those in the database, so a new role needs no change here. The comparison is
  // exact: "Admin" doesn't match "admin".
  if (std::ranges::find(roles, request.user_role_slug, &UserRoleForList::slug) == roles.end())
    return fail(CommonWebError::bad_input("invalid user role"));
  // Turns the username from the path into a token, which the lock and the update then use.
  auto user =
      TRY(log_failure(LogLevel::Warn, "lookup error", mysql_queries::get_user_profile_by_username(mysql, *username)));
  if (!user) return fail(CommonWebError::NotFound);
  // The lock and the update share the transaction that is passed in, and the lock comes first. A
  // TRY in here leaves only the lambda: if locking fails, the update is skipped and the error
  // becomes the result of the change. The lambda captures locals by reference, so it must not
  // outlive this call.
  auto change = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    TRY(lock_user_as_staff(transaction, user->profile.user_token, caller));
    return log_failure(LogLevel::Warn, "unable to update user role",
                       mysql_queries::set_user_role(transaction, user->profile.user_token, request.user_role_slug));
  };
  TRY(make_change(call, change, {}));
  return SimpleGenericJsonSuccess{};
}

struct ListUsersResponse {
  bool success = true;
  std::vector<mysql_queries::UserForList> users;
};

enum class ListUsersErrorType : uint8_t { ServerError, Unauthorized };
// The words are listed in the order of the enumerators, so a new error type needs its word at the
// same position.
constexpr auto words_of(ListUsersErrorType) { return words("ServerError", "Unauthorized"); }

// The defaults describe a server error, so an empty ListUsersErrorResponse{} is the complete 500
// answer. The error type decides the status too, which keeps the body and the status code in
// agreement.
struct ListUsersErrorResponse {
  bool success = false;
  ListUsersErrorType error_type = ListUsersErrorType::ServerError;
  std::string error_message = "server error";

  int status_code() const { return error_type == ListUsersErrorType::Unauthorized ? 401 : 500; }
  http::Response error_response() const { return serialize_as_json_error(*this); }
};

// Returns all accounts that ever existed, in a single response.
Result<ListUsersResponse, ListUsersErrorResponse> list_users(Call& call) {
  // Doesn't use TRY, because the error here is a CommonWebError and this endpoint has an error
  // format of its own. The lines below translate it.
  auto caller = require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to list users");
  // Only NotAuthorized becomes the 401 answer. Any other failure, such as a session that can't be
  // read, falls through to the general server error.
  if (!caller && caller.error().kind() == CommonWebError::NotAuthorized)
    return fail(
        ListUsersErrorResponse{.error_type = ListUsersErrorType::Unauthorized, .error_message = "unauthorized"});
  if (!caller) return fail(ListUsersErrorResponse{});
  auto users = log_failure(LogLevel::Warn, "Query error", mysql_queries::list_users(call.server.mysql));
  // The cause is only logged. The client gets the same general message as for a failed session
  // check.
  if (!users) return fail(ListUsersErrorResponse{});
  // Moves the list out of the result, which avoids copying a vector that grows with the number of
  // accounts.
  return ListUsersResponse{.users = *std::move(users)};
}

}  // namespace

http::Response list_user_roles_handler(Call& call) { return answer(call, list_user_roles); }
http::Response list_staff_handler(Call& call) { return answer(call, list_staff); }
http::Response set_user_role_handler(Call& call) { return answer(call, set_user_role); }
http::Response list_users_handler(Call& call) { return answer(call, list_users); }
