/*
 * Creates beta keys in bulk: each value becomes a row with its own generated token, and all rows
 * share the creator, referrer and notes. A failure is logged and passed on to the caller.
 */
#include "schema/database/mysql_queries/insert_rows.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

namespace {

// The insert statement names only the table, so the columns have to come from these fields.
struct BetaKeyRow {
  BetaKeyToken token = BetaKeyToken::generate();
  BetaKeyProduct product = BetaKeyProduct::Studio;
  std::string key_value;
  UserToken creator_user_token;
  std::optional<UserToken> maybe_referrer_user_token;
  std::optional<std::string> maybe_notes;
};

}  // namespace

Result<void, DatabaseError> insert_batch_of_beta_keys(Transactor db, const NewBetaKeys& keys) {
  std::vector<BetaKeyRow> rows;
  for (const auto& key_value : keys.key_values)
    rows.push_back({.key_value = key_value,
                    .creator_user_token = keys.creator_user_token,
                    .maybe_referrer_user_token = keys.maybe_referrer_user_token,
                    .maybe_notes = keys.maybe_notes});
  // All rows go into one call, so a single duplicate value rejects the batch.
  TRY(log_failure(LogLevel::Error, "Error with batch generation query",
                  insert_rows(db, "INSERT INTO beta_keys", rows)));
  return {};
}

}  // namespace mysql_queries
