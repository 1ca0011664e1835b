/*
 * Looks up one beta key by its exact value, together with the names of its referrer and redeemer.
 */
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

// The left joins keep the key in the result when it has no referrer, isn't redeemed yet or names a
// user without a users row; the joined fields are then empty. Stored key values are unique, so at
// most one row matches.
Result<std::optional<BetaKey>, DatabaseError> get_beta_key_by_value(Transactor db, std::string_view key_value) {
  return db.fetch_optional<BetaKey>(R"(
      SELECT
        b.token,
        b.product,
        b.key_value,
        b.maybe_referrer_user_token,
        referrer.username AS maybe_referrer_username,
        referrer.display_name AS maybe_referrer_display_name,
        referrer.email_gravatar_hash AS maybe_referrer_gravatar_hash,
        b.maybe_redeemer_user_token,
        redeemer.username AS maybe_redeemer_username,
        redeemer.display_name AS maybe_redeemer_display_name,
        redeemer.email_gravatar_hash AS maybe_redeemer_gravatar_hash,
        b.created_at,
        b.maybe_redeemed_at
      FROM beta_keys AS b
      LEFT OUTER JOIN users AS referrer ON b.maybe_referrer_user_token = referrer.token
      LEFT OUTER JOIN users AS redeemer ON b.maybe_redeemer_user_token = redeemer.token
      WHERE b.key_value = ?)",
                                    key_value);
}

}  // namespace mysql_queries
