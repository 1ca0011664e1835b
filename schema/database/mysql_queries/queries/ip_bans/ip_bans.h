#pragma once
// The table ip_address_bans. A ban has no effect if the moderator who set it no longer exists.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct IpBanRecordForList {
  std::string ip_address;
  std::optional<std::string> maybe_target_user_token;
  std::optional<std::string> maybe_target_username;
  std::string mod_user_token;
  std::string mod_username;
  std::string mod_display_name;
  std::string mod_notes;
  DateTime created_at;
  DateTime updated_at;
};
using IpBanRecord = IpBanRecordForList;
// Returns all active bans.
Result<std::vector<IpBanRecordForList>> list_ip_bans(Transactor db);
// Returns lifted bans, too.
Result<std::optional<IpBanRecord>> get_ip_ban(Transactor db, std::string_view ip_address);

struct IpBan {
  std::string ip_address;
  std::optional<std::string> maybe_target_user_token;
  UserToken mod_user_token;
  std::string mod_notes;
};
// Creates or replaces the ban of an address. If it was lifted, it becomes active again.
Result<void> upsert_ip_ban(Transactor db, const IpBan& ban);
Result<void> toggle_ip_ban(Transactor db, std::string_view ip_address, const UserToken& moderator, bool is_lifted);

}  // namespace mysql_queries
