#pragma once
// Bookmarks of users. A deleted bookmark keeps its row. When you write a bookmark, also update the count in
// entity_stats, in a transaction that begins with get_user_bookmark_transactional_locking().
#include <set>

#include "lib/mysql/mysql.h"
#include "schema/public/entities.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// ---- One entity ----

struct LockedUserBookmark {
  UserBookmarkToken token;
  UserBookmarkEntityType entity_type;
  std::string entity_token;
  UserToken user_token;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> deleted_at;
};
// Returns the bookmark, even a deleted one, and locks it until the transaction ends. The first function also locks the
// user, so that two requests can't create the same bookmark at once.
Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserToken& user, const UserBookmarkEntityToken& entity);
Result<std::optional<LockedUserBookmark>, DatabaseError> get_user_bookmark_transactional_locking(
    mysql::Transaction& transaction, const UserBookmarkToken& bookmark);

// Creates a bookmark, or restores a deleted one, which keeps its old token.
Result<void, DatabaseError> upsert_user_bookmark(mysql::Transaction& transaction, const UserBookmarkToken& new_token,
                                                 const UserToken& user, const UserBookmarkEntityToken& entity);
Result<void, DatabaseError> delete_user_bookmark(mysql::Transaction& transaction, const UserBookmarkToken& bookmark,
                                                 const UserToken& user);

Result<uint64_t, DatabaseError> get_total_bookmark_count_for_entity(Transactor db,
                                                                    const UserBookmarkEntityToken& entity);

struct EntityBookmark {
  UserBookmarkToken token;
  UserToken user_token;
  std::string username;
  std::string user_display_name;
  std::string user_gravatar_hash;
  DateTime created_at;
  DateTime updated_at;
};
// Lists the 50 newest bookmarks.
Result<std::vector<EntityBookmark>, DatabaseError> list_user_bookmarks_for_entity(
    Transactor db, const UserBookmarkEntityToken& entity);

// ---- One user ----

struct BatchUserBookmark {
  UserBookmarkToken token;
  UserBookmarkEntityType entity_type;
  std::string entity_token;
  std::optional<DateTime> maybe_deleted_at;
};
// Returns the user's bookmarks of these entities, including deleted ones.
Result<std::vector<BatchUserBookmark>, DatabaseError> batch_get_user_bookmarks(
    Transactor db, const UserToken& user, const std::set<std::string>& entity_tokens);

struct UserBookmarkFilter {
  std::optional<std::string> maybe_username;
  std::optional<UserBookmarkEntityType> maybe_entity_type;
  std::optional<WeightsType> maybe_weights_type;
  std::optional<WeightsCategory> maybe_weights_category;
  std::optional<MediaFileType> maybe_media_file_type;
  std::optional<UserToken> maybe_viewer;  // private entities are listed only if this user made them
  bool can_see_private = false;           // lists all private entities
  bool sort_ascending = false;            // by the time of the bookmark
  uint64_t page_size = 25;
  uint64_t page_index = 0;
};
// A bookmark with details of its entity: the counts, and the fields that fit the entity's kind.
struct UserBookmark {
  UserBookmarkToken token;
  UserBookmarkEntityType entity_type;
  std::string entity_token;
  UserToken user_token;
  std::string username;
  std::string user_display_name;
  std::string user_gravatar_hash;
  DateTime created_at;
  DateTime updated_at;
  std::optional<std::string> maybe_descriptive_text;  // a title, a name or the kind of media file
  std::optional<uint32_t> maybe_ratings_positive_count;
  std::optional<uint32_t> maybe_ratings_negative_count;
  std::optional<uint32_t> maybe_bookmark_count;

  std::optional<MediaFileType> maybe_media_file_type;
  std::optional<MediaFileOriginCategory> maybe_media_file_origin_category;
  std::optional<MediaFileOriginProductCategory> maybe_media_file_origin_product;
  std::optional<std::string> maybe_media_file_public_bucket_hash;
  std::optional<std::string> maybe_media_file_public_bucket_prefix;
  std::optional<std::string> maybe_media_file_public_bucket_extension;
  std::optional<uint8_t> maybe_media_file_thumbnail_version;
  std::optional<DateTime> maybe_media_file_created_at;
  std::optional<std::string> maybe_media_file_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_media_file_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_media_file_cover_image_public_bucket_extension;
  std::optional<UserToken> maybe_media_file_creator_user_token;
  std::optional<std::string> maybe_media_file_creator_username;
  std::optional<std::string> maybe_media_file_creator_display_name;
  std::optional<std::string> maybe_media_file_creator_gravatar_hash;

  std::optional<WeightsType> maybe_model_weight_type;
  std::optional<WeightsCategory> maybe_model_weight_category;
  std::optional<std::string> maybe_model_weight_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_model_weight_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_model_weight_cover_image_public_bucket_extension;
  std::optional<UserToken> maybe_model_weight_creator_user_token;
  std::optional<std::string> maybe_model_weight_creator_username;
  std::optional<std::string> maybe_model_weight_creator_display_name;
  std::optional<std::string> maybe_model_weight_creator_gravatar_hash;
};
struct UserBookmarkPage {
  uint64_t total_count;  // on all pages
  std::vector<UserBookmark> bookmarks;
};
Result<UserBookmarkPage, DatabaseError> list_user_bookmarks_by_maybe_entity_type(Transactor db,
                                                                                 const UserBookmarkFilter& filter);

}  // namespace mysql_queries
