#pragma once
// How often something was rated and bookmarked. Only media files and model weights are counted.
#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"

namespace mysql_queries {

// Where ratings or bookmarks of an entity are counted, if they are.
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
