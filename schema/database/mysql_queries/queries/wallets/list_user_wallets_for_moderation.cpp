/*
 * Lists a user's wallets for moderation without filtering by namespace; a user without wallets
 * gets an empty list.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

Result<std::vector<UserWalletForModerationResult>> list_user_wallets_for_moderation(Transactor db,
                                                                                    const UserToken& owner) {
  // One row that can't be decoded, such as one with an unknown namespace, fails the whole list.
  auto rows = db.fetch_all<UserWalletForModerationResult>(R"(
      SELECT
        w.token,
        w.wallet_namespace,
        w.banked_credits,
        w.monthly_credits,
        w.version,
        w.created_at,
        w.updated_at
      FROM wallets AS w
      WHERE w.owner_user_token = ?
      ORDER BY w.id DESC)",
                                                          owner);
  if (!rows) {
    log_warn("list_user_wallets_for_moderation query error: {}", debug(rows.error()));
    return fail("query error");
  }
  return *std::move(rows);
}

}  // namespace mysql_queries
