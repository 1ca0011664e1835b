/*
 * Loads one model by its token and joins the moderators' fields to the record, which the query
 * reads as a separate part of the row.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/select_tts_models.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"

namespace mysql_queries {

namespace {

struct TtsModelRow {
  TtsModelRecord record;
  TtsModelModeratorFields moderator_fields;
};

}  // namespace

Result<std::optional<TtsModelRecord>, DatabaseError> get_tts_model_by_token(Transactor db, std::string_view token,
                                                                            bool can_see_deleted) {
  // Unless the caller can see deleted models, they are reported as not found.
  auto statement =
      fmt::format("{}WHERE m.token = ?{}", select_records<TtsModelRow>(tts_models), and_live_unless(can_see_deleted));
  auto row =
      TRY(log_failure(LogLevel::Warn, "tts model query error", db.fetch_optional<TtsModelRow>(statement, token)));
  if (!row) {
    log_warn("tts model not found: {}", token);
    return std::nullopt;
  }
  // Filled in for every caller, as this function doesn't know who will see the record.
  row->record.maybe_moderator_fields = std::move(row->moderator_fields);
  return std::move(row->record);
}

}  // namespace mysql_queries
