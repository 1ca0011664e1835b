// Endpoints that manage IP bans. They only change the table. Each server applies the change when it next polls the
// table (threads/poll_ip_bans).
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

struct AddIpBanRequest {
  std::string ip_address, mod_notes;
  std::optional<std::string> maybe_target_user_token;
};

Result<SimpleGenericJsonSuccess, CommonWebError> add_ip_ban(Call& call, AddIpBanRequest request) {
  auto moderator = TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to add bans"));
  mysql_queries::IpBan ban{.ip_address = std::string(trim(request.ip_address)),
                           .maybe_target_user_token = std::move(request.maybe_target_user_token),
                           .mod_user_token = moderator.user_token,
                           .mod_notes = std::move(request.mod_notes)};
  if (auto fault = validate_user_provided_ip_address(ban.ip_address)) {
    log_warn("Bad ip address: {}", *fault);
    return fail(CommonWebError::bad_input(std::string(*fault)));
  }
  log_info("Creating ban...");
  TRY(log_failure(LogLevel::Warn, "Add IP ban DB error", upsert_ip_ban(call.server.mysql, ban)));
  return SimpleGenericJsonSuccess{};
}

struct GetIpBanResponse {
  bool success = true;
  mysql_queries::IpBanRecord ip_address_ban;
};

Result<GetIpBanResponse, CommonWebError> get_ip_ban(Call& call, PathValue<std::string> ip_address) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to view bans"));
  auto ban = TRY(log_failure(LogLevel::Error, "get ip ban db error",
                             mysql_queries::get_ip_ban(call.server.mysql, trim(*ip_address))));
  if (!ban) return fail(CommonWebError::NotFound);
  return GetIpBanResponse{.ip_address_ban = *std::move(ban)};
}

struct ListIpBansResponse {
  bool success = true;
  std::vector<mysql_queries::IpBanRecordForList> ip_address_bans;
};

Result<ListIpBansResponse, CommonWebError> list_ip_bans(Call& call) {
  TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to see bans"));
  auto bans =
      TRY(log_failure(LogLevel::Error, "list ip bans db error", mysql_queries::list_ip_bans(call.server.mysql)));
  return ListIpBansResponse{.ip_address_bans = std::move(bans)};
}

struct DeleteIpBanRequest {
  bool delete_;  // false restores the ban
};

Result<SimpleGenericJsonSuccess, CommonWebError> delete_ip_ban(Call& call, PathValue<std::string> ip_address,
                                                               DeleteIpBanRequest request) {
  auto moderator = TRY(require_permission(call, &RolePermissions::can_ban_users, "user is not allowed to delete bans"));
  log_info("{} IP ban: {}", request.delete_ ? "Deleting" : "Restoring", *ip_address);
  TRY(log_failure(LogLevel::Warn, "(un)delete IP ban DB error",
                  mysql_queries::toggle_ip_ban(call.server.mysql, *ip_address, moderator.user_token, request.delete_)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response add_ip_ban_handler(Call& call) { return answer(call, add_ip_ban); }
http::Response get_ip_ban_handler(Call& call) { return answer(call, get_ip_ban); }
http::Response list_ip_bans_handler(Call& call) { return answer(call, list_ip_bans); }
http::Response delete_ip_ban_handler(Call& call) { return answer(call, delete_ip_ban); }
