#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

namespace mysql_queries {

Result<void, DatabaseError> insert_batch_of_beta_keys(Transactor db, const NewBetaKeys& keys) {
  if (keys.key_values.empty()) return {};
  std::string statement = R"(
      INSERT INTO beta_keys
        (token, product, key_value, creator_user_token, maybe_referrer_user_token, maybe_notes)
      VALUES )";
  mysql::Parameters parameters;
  for (const auto& key_value : keys.key_values) {
    if (&key_value != &keys.key_values.front()) statement += ", ";
    statement += "(?, ?, ?, ?, ?, ?)";
    for (mysql::Parameter value :
         {mysql::Parameter(BetaKeyToken::generate()), mysql::Parameter(BetaKeyProduct::Studio),
          mysql::Parameter(key_value), mysql::Parameter(keys.creator_user_token),
          mysql::Parameter(keys.maybe_referrer_user_token), mysql::Parameter(keys.maybe_notes)})
      parameters.push_back(std::move(value));
  }
  if (auto inserted = db.execute(statement, parameters); !inserted) {
    log_error("Error with batch generation query: {}", debug(inserted.error()));
    return fail(inserted.error());
  }
  return {};
}

}  // namespace mysql_queries
