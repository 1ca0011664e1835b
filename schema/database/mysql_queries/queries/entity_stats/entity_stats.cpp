/*
 * Keeps one row of counters per entity and moves them up or down as bookmarks and ratings come and
 * go. The public functions translate an event into column changes, and `change_counts` turns these
 * into a single statement that creates the row or updates it.
 */
#include "schema/database/mysql_queries/queries/entity_stats/entity_stats.h"

namespace mysql_queries {

namespace {

// `column` is pasted into the SQL, so it must be a constant column name.
struct CountChange {
  std::string_view column;
  bool is_up;
};

}  // namespace

// A count never drops below 0, even if earlier events were not counted.
static Result<void, DatabaseError> change_counts(Transactor db, const StatsEntityToken& entity,
                                                 std::initializer_list<CountChange> changes) {
  // `start` holds the values for a new row, `change` the updates to an existing one. When a
  // positive rating turns negative, a new row starts with 0 positive and 1 negative, while an
  // existing row with 3 and 2 goes to 2 and 3.
  std::string start, change;
  for (auto [column, is_up] : changes) {
    start += fmt::format(", {} = {}", column, is_up ? 1 : 0);
    change += fmt::format("{0}{1} = {2}", change.empty() ? "" : ", ", column,
                          is_up ? fmt::format("{} + 1", column) : fmt::format("IF({0} > 0, {0} - 1, 0)", column));
  }
  // The update branch depends on a unique key that covers the entity; without one, each event
  // would add a row.
  TRY(db.execute(
      fmt::format("INSERT INTO entity_stats SET entity_type = ?, entity_token = ?{} ON DUPLICATE KEY UPDATE {}", start,
                  change),
      entity.type, entity.token));
  return {};
}

Result<void, DatabaseError> upsert_entity_stats_on_bookmark_event(Transactor db, const StatsEntityToken& entity,
                                                                  BookmarkEvent event) {
  return change_counts(db, entity, {{"bookmark_count", event == BookmarkEvent::Created}});
}

// Runs inside the caller's transaction and doesn't commit, so the counts take effect only when the
// caller commits.
Result<void, DatabaseError> upsert_entity_stats_on_ratings_event(mysql::Transaction& transaction,
                                                                 const StatsEntityToken& entity, RatingsEvent event) {
  constexpr std::string_view positive = "ratings_positive_count", negative = "ratings_negative_count";
  auto change = [&](std::initializer_list<CountChange> changes) { return change_counts(transaction, entity, changes); };
  switch (event) {
    case RatingsEvent::PositiveAdded: return change({{positive, true}});
    case RatingsEvent::NegativeAdded: return change({{negative, true}});
    case RatingsEvent::PositiveRemoved: return change({{positive, false}});
    case RatingsEvent::NegativeRemoved: return change({{negative, false}});
    // A changed rating moves both counters in one statement, so they can't get out of step
    // halfway.
    case RatingsEvent::NegativeChangedToPositive: return change({{positive, true}, {negative, false}});
    case RatingsEvent::PositiveChangedToNegative: return change({{positive, false}, {negative, true}});
  }
  return {};
}

}  // namespace mysql_queries
