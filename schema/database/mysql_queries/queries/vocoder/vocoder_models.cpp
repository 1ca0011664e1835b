/*
 * Reads vocoders together with their creator, either one by token or a filtered list. Both queries
 * get their SELECT from the same `vocoder_models` source and the members of the record they
 * return, then append their own WHERE text. The `fields` table gives the SQL expression for a
 * member name, such as `m.token` for `vocoder_token`.
 */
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
  // The filter on deleted rows is appended only if the caller can't see them. Disabled vocoders
  // are found either way.
  auto statement = fmt::format("{}WHERE m.token = ?{}", select_records<VocoderModelRecord>(vocoder_models),
                               and_live_unless(can_see_deleted));
  auto found = TRY(log_failure(LogLevel::Warn, "vocoder model query error",
                               db.fetch_optional<VocoderModelRecord>(statement, token)));
  // A missing row is logged but isn't an error: the caller gets an empty optional. A failed query
  // has already returned through TRY.
  if (!found) log_warn("vocoder model not found: {}", token);
  return found;
}

Result<std::vector<VocoderModelListItem>, DatabaseError> list_vocoder_models(
    Transactor db, const std::optional<std::string>& scope_creator_username, bool include_non_public) {
  log_info("listing vocoder models for {}; {}", scope_creator_username ? "user" : "everyone",
           include_non_public ? "all" : "publicly visible only");
  Conditions conditions{fmt::format("{}WHERE {}", select_records<VocoderModelListItem>(vocoder_models), row_is_live),
                        {}};
  // Without a username this adds no condition, so vocoders of all creators stay in the list.
  conditions.add_equal("creator.username", scope_creator_username);
  if (!include_non_public)
    conditions.add("NOT m.is_mod_disabled_from_public_use AND NOT m.is_mod_disabled_from_author_use");
  return db.fetch_all<VocoderModelListItem>(conditions.sql, std::move(conditions.values));
}

}  // namespace mysql_queries
