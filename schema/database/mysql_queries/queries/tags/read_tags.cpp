/*
 * Reads tags, and the fields of media files that decide who may tag them or see their tags. The
 * functions that take one tag, user or file bind their values directly, while those that take a
 * list of files leave a `{}` in the IN clause for fetch_in to fill. The deletion checks are part
 * of the statements, so a deleted tag looks to the caller like one that doesn't exist. No
 * statement here locks the rows that it reads.
 */
#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"

namespace mysql_queries {

// Another user's tag gives nullopt, just like a missing or deleted one, so the caller can't tell
// these cases apart.
Result<std::optional<TagRow>, DatabaseError> get_tag_for_owner(Transactor db, const TagToken& tag,
                                                               const UserToken& owner) {
  return db.fetch_optional<TagRow>(R"(
      SELECT id, token, tag_value, tag_value_lowercase, use_count
      FROM tags
      WHERE token = ? AND creator_user_token = ? AND maybe_deleted_at IS NULL)",
                                   tag, owner);
}

// The cursor itself is excluded. With the ids 9, 7 and 4 and a limit of 2, the first page is 9 and
// 7, and the cursor 7 then gives 4.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_user(Transactor db, const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  // Without FORCE INDEX, MySQL might use the other index that begins with the user, and read all of the user's tags.
  return db.fetch_all<TagRow>(R"(
      SELECT id, token, tag_value, tag_value_lowercase, use_count
      FROM tags FORCE INDEX (creator_user_token_id)
      WHERE creator_user_token = ? AND maybe_deleted_at IS NULL AND id < ?
      ORDER BY id DESC
      LIMIT ?)",
                              owner, cursor_or_newest(maybe_cursor), limit);
}

// Checks only whether the tags are deleted, not the file: the tags of a deleted file are still
// returned.
Result<std::vector<TagRow>, DatabaseError> list_tags_for_media_file(Transactor db, const MediaFileToken& file) {
  return db.fetch_all<TagRow>(R"(
      SELECT t.id, t.token, t.tag_value, t.tag_value_lowercase, t.use_count
      FROM media_file_tags AS mft
      JOIN tags AS t ON t.token = mft.tag_token
      WHERE mft.media_file_token = ? AND t.maybe_deleted_at IS NULL
      ORDER BY t.tag_value_lowercase)",
                              file);
}

// A file without tags has no row in the result, so callers must not expect to find each file in
// it.
Result<std::vector<MediaFileTagPairRow>, DatabaseError> bulk_list_tags_for_media_files(
    Transactor db, const std::vector<MediaFileToken>& files) {
  return fetch_in<MediaFileTagPairRow>(db, R"(
      SELECT mft.media_file_token, t.token, t.tag_value, t.tag_value_lowercase, t.use_count
      FROM media_file_tags AS mft
      JOIN tags AS t ON t.token = mft.tag_token
      WHERE t.maybe_deleted_at IS NULL AND mft.media_file_token IN ({}))",
                                       {}, files);
}

Result<std::optional<MediaFileAccessFields>, DatabaseError> get_media_file_access_fields(Transactor db,
                                                                                         const MediaFileToken& file) {
  return db.fetch_optional<MediaFileAccessFields>(R"(
      SELECT maybe_creator_user_token, creator_set_visibility
      FROM media_files
      WHERE token = ? AND user_deleted_at IS NULL AND mod_deleted_at IS NULL)",
                                                  file);
}

// The creator's placeholder must stay before the IN list, because its value is bound before the
// tokens.
Result<std::vector<MediaFileToken>, DatabaseError> filter_owned_media_file_tokens(
    Transactor db, const UserToken& creator, const std::vector<MediaFileToken>& files) {
  return fetch_in<MediaFileToken>(db, R"(
      SELECT token
      FROM media_files
      WHERE maybe_creator_user_token = ? AND user_deleted_at IS NULL AND mod_deleted_at IS NULL AND token IN ({}))",
                                  {creator}, files);
}

// Only 'private' restricts who sees a file, so hidden files of others are returned too. A private
// file without a creator is returned to nobody, as comparing NULL with the viewer is never true.
Result<std::vector<MediaFileToken>, DatabaseError> filter_visible_media_file_tokens(
    Transactor db, const UserToken& viewer, const std::vector<MediaFileToken>& files) {
  return fetch_in<MediaFileToken>(db, R"(
      SELECT token
      FROM media_files
      WHERE user_deleted_at IS NULL AND mod_deleted_at IS NULL
        AND (creator_set_visibility != 'private' OR maybe_creator_user_token = ?)
        AND token IN ({}))",
                                  {viewer}, files);
}

}  // namespace mysql_queries
