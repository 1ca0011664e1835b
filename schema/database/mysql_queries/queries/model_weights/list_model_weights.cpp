/*
 * Lists weights by page, by token or as a whole. The paged lists start from a source that hides
 * nothing and leave it to the filter to exclude deleted and private weights. The other lists write
 * their conditions into the statement themselves.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "schema/database/mysql_queries/queries/model_weights/select_model_weights.h"

namespace mysql_queries {

// Includes deleted weights, because the filter decides which of them are left out.
static RecordSource all_weights() {
  // Works on a copy, so the shared source keeps its own condition for live rows.
  RecordSource source = model_weights;
  source.is_live = "TRUE";
  return source;
}

static Conditions conditions_of(const ModelWeightFilter& filter) {
  Conditions conditions;
  // An unknown username makes the subquery NULL, which equals nothing, so the list is empty rather
  // than unfiltered.
  if (filter.maybe_creator_username)
    conditions.add("m.creator_user_token = (SELECT token FROM users WHERE username = ?)",
                   *filter.maybe_creator_username);
  conditions.add_equal("m.weights_type", filter.maybe_weights_type);
  conditions.add_equal("m.weights_category", filter.maybe_weights_category);
  if (!filter.include_non_public) conditions.add("m.creator_set_visibility = 'public'");
  // The two kinds of deletion are tested separately: a weight deleted by both its user and a
  // moderator appears only if both flags are set.
  if (!filter.include_mod_deleted) conditions.add("m.mod_deleted_at IS NULL");
  if (!filter.include_user_deleted) conditions.add("m.user_deleted_at IS NULL");
  return conditions;
}

Result<std::vector<ListedModelWeight>, DatabaseError> list_available_weights(Transactor db,
                                                                             const ModelWeightFilter& filter,
                                                                             const KeysetPage& page) {
  auto wanted = page;
  if (!page.maybe_cursor_id) wanted.cursor_is_reversed = false;  // there is nothing before the first page
  auto weights = TRY(fetch_page<ListedModelWeight>(db, all_weights(), {}, conditions_of(filter), wanted));
  // Rows fetched backwards from a cursor are turned round to match the other pages. This looks at
  // the caller's page, because the flag in the copy may have been cleared above.
  if (page.cursor_is_reversed) std::ranges::reverse(weights);
  return weights;
}

Result<WeightsByUserPage, DatabaseError> list_weights_by_creator_username(Transactor db,
                                                                          const ModelWeightFilter& filter,
                                                                          const OffsetPage& page) {
  auto conditions = conditions_of(filter);
  // The count must come before the fetch, which moves the conditions away. Both use the same
  // conditions, so the count fits the records.
  uint64_t count = TRY(count_rows(db, all_weights(), {}, conditions));
  auto records = TRY(fetch_page<RetrievedModelWeight>(db, all_weights(), {}, std::move(conditions), page));
  // The division rounds down: 25 weights at 10 per page give 2. A limit of 0 is treated as 1 to
  // avoid dividing by zero.
  return WeightsByUserPage{std::move(records), count / std::max<uint64_t>(page.limit, 1)};
}

Result<std::vector<RetrievedModelWeight>, DatabaseError> list_weights_by_tokens(
    Transactor db, const std::vector<ModelWeightToken>& tokens, bool can_see_deleted) {
  // The doubled braces survive this formatting as a single pair, which fetch_in then fills for the
  // tokens.
  auto weights = TRY(fetch_in<RetrievedModelWeight>(
      db,
      fmt::format("{}WHERE m.creator_set_visibility = 'public'{} AND m.token IN ({{}})",
                  select_records<RetrievedModelWeight>(model_weights), and_live_unless(can_see_deleted)),
      {}, tokens));
  // SQL doesn't return rows in the order of the IN list, so that order is restored here.
  sort_like(tokens, weights, [](const RetrievedModelWeight& weight) { return weight.title.token; });
  return weights;
}

Result<std::vector<ModelWeightForTts>, DatabaseError> list_model_weights_for_text_to_speech(Transactor db) {
  // Visibility is selected but not tested, so callers have to look at it before they show a voice
  // to others.
  return db.fetch_all<ModelWeightForTts>(fmt::format(
      "{}WHERE m.weights_type = 'tt2' AND {}", select_records<ModelWeightForTts>(voice_model_weights), row_is_live));
}

Result<std::vector<ModelWeightInfoLite>, DatabaseError> list_model_weight_info_lite(Transactor db) {
  // Reads the table without a join or condition, so neither a missing creator nor a deletion can
  // remove a row.
  return db.fetch_all<ModelWeightInfoLite>("SELECT token, weights_type FROM model_weights");
}

}  // namespace mysql_queries
