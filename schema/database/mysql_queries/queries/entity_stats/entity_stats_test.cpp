/*
 * Replays rating and bookmark events against a test database and reads the counters back after
 * each one, so every expected value builds on the events before it. A second test, which needs no
 * database, checks which entity types map to a counted entity at all.
 */
#include "schema/database/mysql_queries/queries/entity_stats/entity_stats.h"

#include <gtest/gtest.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {

TEST(EntityStats, CountRatingsAndBookmarksAndNeverFallBelowZero) {
  TestDatabase db;
  const StatsEntityToken file{StatsEntityType::MediaFile, "m_1"}, other{StatsEntityType::ModelWeight, "m_1"};
  auto counts = [&](const StatsEntityToken& entity) {
    // The fallback "none" tells a missing row apart from a row whose counters are all zero.
    return must(Transactor(db).fetch_optional<std::string>("SELECT CONCAT_WS(' ', ratings_positive_count, "
                                                           "ratings_negative_count, bookmark_count) FROM entity_stats"
                                                           " WHERE entity_type = ? AND entity_token = ?",
                                                           entity.type, entity.token))
        .value_or("none");
  };
  using enum RatingsEvent;
  // The first removal comes before any row exists and must leave zeros, not -1. A changed rating
  // moves one count across: "2 0 0" becomes "1 1 0".
  const std::pair<RatingsEvent, std::string_view> ratings[] = {
      {NegativeRemoved, "0 0 0"},           {PositiveAdded, "1 0 0"},   {PositiveAdded, "2 0 0"},
      {PositiveChangedToNegative, "1 1 0"}, {NegativeAdded, "1 2 0"},   {NegativeChangedToPositive, "2 1 0"},
      {PositiveRemoved, "1 1 0"},           {NegativeRemoved, "1 0 0"}, {NegativeRemoved, "1 0 0"}};
  for (auto [event, expected] : ratings) {
    must(db.pool().transaction([&](mysql::Transaction& transaction) {
      return upsert_entity_stats_on_ratings_event(transaction, file, event);
    }));
    EXPECT_EQ(counts(file), expected);
  }
  using enum BookmarkEvent;
  // The ratings left "1 0 0", so the first removal tests the floor on an existing row.
  const std::pair<BookmarkEvent, std::string_view> bookmarks[] = {
      {Removed, "1 0 0"}, {Created, "1 0 1"}, {Created, "1 0 2"}, {Removed, "1 0 1"}};
  for (auto [event, expected] : bookmarks) {
    must(upsert_entity_stats_on_bookmark_event(db, file, event));
    EXPECT_EQ(counts(file), expected);
  }
  // `other` shares the token "m_1", so this fails if rows are matched by token alone.
  EXPECT_EQ(counts(other), "none");
}

TEST(EntityStats, OnlyFilesAndWeightsAreCounted) {
  auto counted = [](auto type) { return counted_entity(TypedEntity<decltype(type)>{type, "x"}); };
  EXPECT_EQ(counted(UserRatingEntityType::MediaFile), (StatsEntityToken{StatsEntityType::MediaFile, "x"}));
  EXPECT_EQ(counted(UserBookmarkEntityType::ModelWeight), (StatsEntityToken{StatsEntityType::ModelWeight, "x"}));
  EXPECT_FALSE(counted(UserRatingEntityType::TtsModel));
  EXPECT_FALSE(counted(UserBookmarkEntityType::User));
}

}  // namespace mysql_queries
