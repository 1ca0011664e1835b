#pragma once
// Counts of the ratings and bookmarks of media files and model weights. Other entities have no counts.
#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"

namespace mysql_queries {

// Returns the entity under which ratings and bookmarks are counted, or nullopt if they aren't counted for its type.
template <Enumeration E>
std::optional<StatsEntityToken> counted_entity(const TypedEntity<E>& entity) {
  auto type = same_word<StatsEntityType>(entity.type);
  if (!type) return std::nullopt;
  return StatsEntityToken::from_entity_type_and_token(*type, entity.token);
}

enum class BookmarkEvent : uint8_t { Created, Removed };
Result<void, DatabaseError> upsert_entity_stats_on_bookmark_event(Transactor db, const StatsEntityToken& entity,
                                                                  BookmarkEvent event);

enum class RatingsEvent : uint8_t {
  PositiveAdded,
  NegativeAdded,
  PositiveRemoved,
  NegativeRemoved,
  NegativeChangedToPositive,
  PositiveChangedToNegative,
};
Result<void, DatabaseError> upsert_entity_stats_on_ratings_event(mysql::Transaction& transaction,
                                                                 const StatsEntityToken& entity, RatingsEvent event);

}  // namespace mysql_queries
