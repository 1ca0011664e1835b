/*
 * Writes bans: one function creates or replaces the ban of an address, the other lifts or restores
 * an existing one.
 */
#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"

namespace mysql_queries {

Result<void> upsert_ip_ban(Transactor db, const IpBan& ban) {
  // A single statement covers both cases, so no lookup is needed. VALUES(x) is the value that the
  // INSERT would have stored. Expiry and deletion time aren't among the inserted columns, so they
  // must be reset explicitly.
  auto upserted = db.execute(R"(
      INSERT INTO ip_address_bans
      SET
        ip_address = ?,
        maybe_target_user_token = ?,
        mod_user_token = ?,
        mod_notes = ?
      ON DUPLICATE KEY UPDATE
        expires_at = NULL,
        deleted_at = NULL,
        ip_address = VALUES(ip_address),
        maybe_target_user_token = VALUES(maybe_target_user_token),
        mod_user_token = VALUES(mod_user_token),
        mod_notes = VALUES(mod_notes))",
                             ban.ip_address, ban.maybe_target_user_token, ban.mod_user_token, ban.mod_notes);
  if (!upserted) return fail("error with query: " + debug(upserted.error()));
  return {};
}

Result<void> toggle_ip_ban(Transactor db, std::string_view ip_address, const UserToken& moderator, bool is_lifted) {
  // True stores the current time as the deletion time, and false clears it. Notes and target are
  // kept.
  auto toggled = db.execute(R"(
      UPDATE ip_address_bans
      SET mod_user_token = ?, deleted_at = IF(?, CURRENT_TIMESTAMP, NULL)
      WHERE ip_address = ?
      LIMIT 1)",
                            moderator, is_lifted, ip_address);
  if (!toggled) return fail("Error creating or deleting ip ban: " + debug(toggled.error()));
  return {};
}

}  // namespace mysql_queries
