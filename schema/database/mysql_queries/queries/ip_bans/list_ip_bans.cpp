/*
 * Reads bans together with the names of their target and moderator. Both functions share one
 * SELECT and differ in the condition: the list leaves out lifted bans, while the lookup by address
 * doesn't check for them.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"

namespace mysql_queries {

// The condition becomes part of the SQL, so pass fixed text and bind values with `?`. The outer
// join keeps bans without a known target. The inner join drops those whose moderator is gone.
static std::string select_where(std::string_view condition) {
  return fmt::format(R"(
      SELECT
        ip_bans.ip_address,
        ip_bans.maybe_target_user_token,
        banned_users.username AS maybe_target_username,
        ip_bans.mod_user_token,
        mod_users.username AS mod_username,
        mod_users.display_name AS mod_display_name,
        ip_bans.mod_notes,
        ip_bans.created_at,
        ip_bans.updated_at
      FROM ip_address_bans AS ip_bans
      LEFT OUTER JOIN users AS banned_users ON ip_bans.maybe_target_user_token = banned_users.token
      JOIN users AS mod_users ON ip_bans.mod_user_token = mod_users.token
      WHERE {})",
                     condition);
}

Result<std::vector<IpBanRecordForList>> list_ip_bans(Transactor db) {
  auto bans = db.fetch_all<IpBanRecordForList>(select_where("ip_bans.deleted_at IS NULL"));
  if (!bans) {
    log_warn("list ip bans db error: {}", debug(bans.error()));
    return fail("error with query: " + debug(bans.error()));
  }
  return *std::move(bans);
}

Result<std::optional<IpBanRecord>> get_ip_ban(Transactor db, std::string_view ip_address) {
  // No match gives an empty optional, and only a failed query is an error.
  auto ban = db.fetch_optional<IpBanRecord>(select_where("ip_bans.ip_address = ? LIMIT 1"), ip_address);
  if (!ban) return fail("Error querying for IP ban: " + debug(ban.error()));
  return *std::move(ban);
}

}  // namespace mysql_queries
