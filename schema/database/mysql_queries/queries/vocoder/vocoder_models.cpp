#include "schema/database/mysql_queries/queries/vocoder/vocoder_models.h"

#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

static constexpr RecordSource::Field fields[] = {
    {"vocoder_token", "m.token"},
    {"creator_username", "creator.username"},
    {"creator_display_name", "creator.display_name"},
    {"creator_gravatar_hash", "creator.email_gravatar_hash"},
    {"creator_is_banned", "creator.is_banned"},
};
static constexpr RecordSource::Join joins[] = {
    {"creator", "users AS creator ON creator.token = m.creator_user_token", true},
};
static constexpr RecordSource vocoder_models{"vocoder_models", fields, joins};

Result<std::optional<VocoderModelRecord>, DatabaseError> get_vocoder_model_by_token(Transactor db,
                                                                                    std::string_view token,
                                                                                    bool can_see_deleted) {
  auto statement = fmt::format("{}WHERE m.token = ?{}", select_records<VocoderModelRecord>(vocoder_models),
                               and_live_unless(can_see_deleted));
  auto found = TRY(log_failure(LogLevel::Warn, "vocoder model query error",
                               db.fetch_optional<VocoderModelRecord>(statement, token)));
  if (!found) log_warn("vocoder model not found: {}", token);
  return found;
}

Result<std::vector<VocoderModelListItem>, DatabaseError> list_vocoder_models(Transactor db) {
  log_info("listing vocoder models for everyone; publicly visible only");
  return db.fetch_all<VocoderModelListItem>(
      fmt::format("{}WHERE NOT m.is_mod_disabled_from_public_use AND NOT m.is_mod_disabled_from_author_use AND {}",
                  select_records<VocoderModelListItem>(vocoder_models), row_is_live));
}

}  // namespace mysql_queries
