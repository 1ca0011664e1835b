#include "schema/database/mysql_queries/queries/tags/list_media_files_by_tag.h"

#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_with_tag_for_user(
    Transactor db, const TagToken& tag, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return fetch_newest_media_files<MediaFileListRow>(db, R"(
      JOIN media_file_tags AS tag_link ON tag_link.media_file_token = m.token
      WHERE tag_link.tag_token = ?
        AND tag_link.user_token = ?
        AND m.maybe_creator_user_token = ?
        AND NOT m.is_intermediate_system_file)",
                                                    {tag, user, user}, maybe_cursor, limit);
}

static Result<std::vector<MediaFileListRow>, DatabaseError> list_own(Transactor db, const UserToken& user,
                                                                     bool with_tags,
                                                                     std::optional<uint64_t> maybe_cursor,
                                                                     uint32_t limit) {
  return fetch_newest_media_files<MediaFileListRow>(db,
                                                    fmt::format(R"(
      WHERE m.maybe_creator_user_token = ?
        AND NOT m.is_intermediate_system_file
        AND {} (SELECT 1 FROM media_file_tags AS tag_link WHERE tag_link.media_file_token = m.token))",
                                                                with_tags ? "EXISTS" : "NOT EXISTS"),
                                                    {user}, maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_tagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return list_own(db, user, true, maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_untagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return list_own(db, user, false, maybe_cursor, limit);
}

}  // namespace mysql_queries
