/*
 * Looks up a single weight by its current token or by the token of the voice it replaced. The
 * public functions differ only in the record type, the record source and the key column they hand
 * to one shared template, which builds the statement, runs it and logs a failure.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "schema/database/mysql_queries/queries/model_weights/select_model_weights.h"

namespace mysql_queries {

// The record type decides which fields are selected, and the source where they come from. No match
// is an empty optional, not an error.
template <class Record>
static Result<std::optional<Record>, DatabaseError> find(Transactor db, const RecordSource& source,
                                                         std::string_view key, std::string_view value,
                                                         bool can_see_deleted) {
  // The key is put into the SQL text and must be a column of the weights table, while the value is
  // bound. The condition on deleted rows follows the question mark directly, so it has to bring
  // its own leading space.
  auto statement =
      fmt::format("{}WHERE m.{} = ?{}", select_records<Record>(source), key, and_live_unless(can_see_deleted));
  return log_failure(LogLevel::Error, "Error fetching weights by token", db.fetch_optional<Record>(statement, value));
}

Result<std::optional<RetrievedModelWeight>, DatabaseError> get_weight_by_token(Transactor db,
                                                                               const ModelWeightToken& token,
                                                                               bool can_see_deleted) {
  return find<RetrievedModelWeight>(db, model_weights, "token", token.text, can_see_deleted);
}

Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info(Transactor db,
                                                                                                 std::string_view token,
                                                                                                 bool can_see_deleted) {
  return find<ModelWeightForLegacyTtsInfo>(db, voice_model_weights, "token", token, can_see_deleted);
}

// Differs from the function above only in the column that is searched; the record and the source
// are the same.
Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info_with_legacy_tts_token(
    Transactor db, std::string_view legacy_tts_token, bool can_see_deleted) {
  return find<ModelWeightForLegacyTtsInfo>(db, voice_model_weights, "maybe_migration_old_model_token", legacy_tts_token,
                                           can_see_deleted);
}

}  // namespace mysql_queries
