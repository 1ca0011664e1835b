/*
 * Looks up one generated speech result by its token, along with its voice, its creator and the
 * creator of the voice. The tables below map the record's columns to SQL expressions and joins,
 * from which the statement is built. A database error and a missing result are reported
 * differently: the first as an error, the second as an empty optional.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/select_tts_models.h"
#include "schema/database/mysql_queries/queries/tts/tts_results.h"

namespace mysql_queries {

// The creator's token is read from the joined user and not from the result, so it is empty when
// that user's row is gone. The ban flags are plain bools that can't hold NULL, hence the fallback
// to FALSE.
static constexpr RecordSource::Field fields[] = {
    {"tts_result_token", "m.token"},
    {"tts_model_token", "m.model_token"},
    {"tts_model_title", "model.title"},
    {"maybe_creator_user_token", "creator.token"},
    {"maybe_creator_username", "creator.username"},
    {"maybe_creator_display_name", "creator.display_name"},
    {"maybe_creator_gravatar_hash", "creator.email_gravatar_hash"},
    {"maybe_creator_is_banned", "COALESCE(creator.is_banned, FALSE)"},
    {"maybe_model_creator_user_token", "model_creator.token"},
    {"maybe_model_creator_username", "model_creator.username"},
    {"maybe_model_creator_display_name", "model_creator.display_name"},
    {"maybe_model_creator_gravatar_hash", "model_creator.email_gravatar_hash"},
    {"maybe_model_creator_is_banned", "COALESCE(model_creator.is_banned, FALSE)"},
    {"creator_set_visibility", known_visibility},
    {"generated_by_worker", "COALESCE(m.generated_by_worker, 'unknown')"},
};

// None of these joins is marked as required, so a result is still found without its voice or
// users. The join of model_creator needs model before it.
static constexpr RecordSource::Join joins[] = {
    {"model", "tts_models AS model ON model.token = m.model_token"},
    {"creator", "users AS creator ON creator.token = m.maybe_creator_user_token"},
    {"model_creator", "users AS model_creator ON model_creator.token = model.creator_user_token"},
};

Result<std::optional<TtsResultRecordForResponse>, DatabaseError> select_tts_result_by_token(Transactor db,
                                                                                            std::string_view token,
                                                                                            bool can_see_deleted) {
  auto statement =
      fmt::format("{}WHERE m.token = ?{}", select_records<TtsResultRecordForResponse>({"tts_results", fields, joins}),
                  and_live_unless(can_see_deleted));
  auto found = TRY(log_failure(LogLevel::Warn, "tts result query error",
                               db.fetch_optional<TtsResultRecordForResponse>(statement, token)));
  // A deleted result that the caller may not see ends up here too.
  if (!found) log_warn("tts result not found: {}", token);
  return found;
}

}  // namespace mysql_queries
