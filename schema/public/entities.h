#pragma once
// An entity that users can feature, rate, bookmark or comment on. It is identified by its type and its token, and
// queries bind both.
#include "schema/public/enums/social.h"

template <Enumeration E>
struct TypedEntity {
  E type{};
  std::string token;
  static TypedEntity from_entity_type_and_token(E type, std::string_view token) { return {type, std::string(token)}; }
  bool operator==(const TypedEntity&) const = default;
};

using FeaturedItemEntity = TypedEntity<FeaturedItemEntityType>;
using UserBookmarkEntityToken = TypedEntity<UserBookmarkEntityType>;
using CommentEntityToken = TypedEntity<CommentEntityType>;
using StatsEntityToken = TypedEntity<StatsEntityType>;

// Results of the older voice models can't be rated, so rateable_entity() returns nullopt for them.
using UserRatingEntity = TypedEntity<UserRatingEntityType>;
inline std::optional<UserRatingEntity> rateable_entity(UserRatingEntityType type, std::string_view token) {
  if (type == UserRatingEntityType::TtsResult || type == UserRatingEntityType::W2lResult) return std::nullopt;
  return UserRatingEntity::from_entity_type_and_token(type, token);
}
