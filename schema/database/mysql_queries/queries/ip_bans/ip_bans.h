#pragma once
// The table ip_address_bans. A ban without the row of the moderator who set it has no effect.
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
// All active bans.
Result<std::vector<IpBanRecordForList>> list_ip_bans(Transactor db);
// Lifted ones too.
Result<std::optional<IpBanRecord>> get_ip_ban(Transactor db, std::string_view ip_address);

struct IpBan {
  std::string ip_address;
  std::optional<std::string> maybe_target_user_token;
  UserToken mod_user_token;
  std::string mod_notes;
};
// Also makes a lifted ban active again.
Result<void> upsert_ip_ban(Transactor db, const IpBan& ban);
Result<void> toggle_ip_ban(Transactor db, std::string_view ip_address, const UserToken& moderator, bool is_lifted);

}  // namespace mysql_queries
