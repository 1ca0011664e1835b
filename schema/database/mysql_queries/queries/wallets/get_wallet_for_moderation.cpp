/*
 * Reads one wallet for moderation and keeps two outcomes apart: an unknown token gives an empty
 * optional, and a failed query gives an error.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"

namespace mysql_queries {

Result<std::optional<WalletForModeration>> get_wallet_for_moderation(Transactor db, const WalletToken& wallet) {
  auto row = db.fetch_optional<WalletForModeration>(R"(
      SELECT
        token,
        wallet_namespace,
        owner_user_token,
        banked_credits,
        monthly_credits,
        version,
        created_at,
        updated_at
      FROM wallets
      WHERE token = ?
      LIMIT 1)",
                                                    wallet);
  if (!row) {
    // Only the log gets the details; the caller gets the same short text for every failure.
    log_warn("get_wallet_for_moderation query error: {}", debug(row.error()));
    return fail("query error");
  }
  return *std::move(row);
}

}  // namespace mysql_queries
