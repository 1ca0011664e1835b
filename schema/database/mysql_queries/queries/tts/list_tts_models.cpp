/*
 * Reads lists of the older voice models: all voices or those of one creator, the subset of given
 * tokens that must not be shown, the trending voices, and the categories of each voice. Each query
 * is a single read through the given Transactor. The list wrapper's accessors let callers treat
 * older voices and model weights alike.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/select_tts_models.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"

namespace mysql_queries {

Result<std::vector<TtsModelRecordForList>, DatabaseError> list_tts_models(
    Transactor db, const std::optional<std::string>& scope_creator_username, bool include_locked_from_use) {
  log_info("listing tts models for {}; {}", scope_creator_username ? "user" : "everyone",
           include_locked_from_use ? "all" : "mod-approved only");
  // The statement already ends in an open WHERE clause, so the conditions added below only narrow
  // it further. Their values must be added in the order of their placeholders.
  Conditions conditions{fmt::format("{}WHERE {}", select_records<TtsModelRecordForList>(tts_models), row_is_live), {}};
  conditions.add_equal("creator.username", scope_creator_username);
  if (!include_locked_from_use) conditions.add("NOT m.is_locked_from_use");
  return log_failure(LogLevel::Warn, "tts model list query error",
                     db.fetch_all<TtsModelRecordForList>(conditions.sql, std::move(conditions.values)));
}

Result<std::vector<std::string>, DatabaseError> filter_unlisted_tts_models(Transactor db,
                                                                           const std::vector<std::string>& tokens,
                                                                           const std::optional<UserToken>& viewer) {
  // The viewer's placeholder comes before the token list, and the values are passed in that order.
  // The operator <=> yields false instead of NULL when the viewer is absent, so NOT turns it into
  // true and a private voice with a creator is returned. With a plain =, the condition would be
  // NULL and the voice would be missed. Tokens without a row are not returned.
  return fetch_in<std::string>(db, R"(
      SELECT token
      FROM tts_models
      WHERE (user_deleted_at IS NOT NULL OR mod_deleted_at IS NOT NULL
             OR (creator_set_visibility IN ('hidden', 'private') AND NOT (creator_user_token <=> ?)))
        AND token IN ({}))",
                               {viewer}, tokens);
}

const std::string& TtsModelForListMigrationWrapper::token() const {
  auto older = std::get_if<TtsModelRecordForList>(this);
  return older ? older->model_token : std::get<ModelWeightForTts>(*this).token.text;
}

const std::string& TtsModelForListMigrationWrapper::title() const {
  // The explicit return type matters: without it the lambda would return a copy of the title, and
  // this method would return a reference to a temporary.
  return std::visit([](const auto& voice) -> const std::string& { return voice.title; }, *this);
}

// ---- trends ----

Result<std::vector<TrendingModel>, DatabaseError> list_trending_tts_models(Transactor db) {
  // The inner query numbers the voices separately for each language and time window, with ties
  // broken by token. The limit needs an outer query because WHERE can't use the result of a window
  // function. A Spanish voice in place 11 is dropped while an English one in place 20 stays, so at
  // most 3 * (20 + 4 * 10) = 180 rows come back. Rows of different windows are mixed within a
  // language, so tell them apart by window_name.
  return db.fetch_all<TrendingModel>(fmt::format(R"(
      SELECT DISTINCT model_token, ietf_primary_language_subtag, window_name, numeric_value
      FROM (
        SELECT
          m.token AS model_token,
          m.ietf_primary_language_subtag,
          t.window_name,
          t.numeric_value,
          ROW_NUMBER() OVER (
            PARTITION BY m.ietf_primary_language_subtag, t.window_name
            ORDER BY t.numeric_value DESC, m.token
          ) AS place
        FROM trending_model_analytics AS t
        JOIN tts_models AS m ON m.token = t.model_token
        WHERE t.model_type = 'tts'
          AND {}
          AND {} = 'public'
          AND t.window_name IN ('all_time', 'last_3_hours', 'last_3_days')
          AND m.ietf_primary_language_subtag IN ('en', 'es', 'it', 'fr', 'de')
      ) AS ranked
      WHERE place <= IF(ietf_primary_language_subtag = 'en', 20, 10)
      ORDER BY FIELD(ietf_primary_language_subtag, 'en', 'es', 'it', 'fr', 'de'), numeric_value DESC, model_token)",
                                                 row_is_live, known_visibility));
}

// ---- categories ----

namespace {

struct CategoryAssignment {
  std::string model_token, category_token;
};

}  // namespace

Result<TtsModelCategoryMap, DatabaseError> fetch_and_build_tts_model_category_map(Transactor db) {
  auto assignments = db.fetch_all<CategoryAssignment>(R"(
      SELECT assignments.model_token, assignments.category_token
      FROM tts_category_assignments AS assignments
      JOIN tts_models AS tts ON assignments.model_token = tts.token
      WHERE NOT tts.is_locked_from_use
        AND tts.user_deleted_at IS NULL
        AND tts.mod_deleted_at IS NULL
        AND assignments.deleted_at IS NULL)");
  TtsModelCategoryMap categories;
  // An error leaves the function here, before anything is added to the map. Repeated assignments
  // of a category collapse in the set.
  for (auto& [model, category] :
       TRY(log_failure(LogLevel::Warn, "list tts model category assignments db error", std::move(assignments))))
    categories[model].insert(std::move(category));
  return categories;
}

}  // namespace mysql_queries
