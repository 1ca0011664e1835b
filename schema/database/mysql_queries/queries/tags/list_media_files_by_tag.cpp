#include "schema/database/mysql_queries/queries/tags/list_media_files_by_tag.h"

#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

static Result<std::vector<MediaFileListRow>, DatabaseError> list_own(Transactor db, const PageSource& source,
                                                                     Conditions conditions, const UserToken& user,
                                                                     std::optional<uint64_t> maybe_cursor,
                                                                     uint32_t limit) {
  conditions.add("m.maybe_creator_user_token = ?", user);
  conditions.add("NOT m.is_intermediate_system_file");
  return fetch_page<MediaFileListRow>(db, media_files, source, std::move(conditions), KeysetPage{limit, maybe_cursor});
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_with_tag_for_user(
    Transactor db, const TagToken& tag, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  Conditions conditions;
  conditions.add("link.tag_token = ?", tag);
  conditions.add("link.user_token = ?", user);
  return list_own(db, {"JOIN media_file_tags AS link ON link.media_file_token = m.token"}, std::move(conditions), user,
                  maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_tagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  Conditions conditions;
  conditions.add("m.token IN (SELECT media_file_token FROM media_file_tags WHERE user_token = ?)", user);
  return list_own(db, {}, std::move(conditions), user, maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_untagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  Conditions conditions;
  // With NOT EXISTS the server would first collect everybody's tagged files.
  conditions.add("(SELECT 1 FROM media_file_tags AS link WHERE link.media_file_token = m.token LIMIT 1) IS NULL");
  return list_own(db, {}, std::move(conditions), user, maybe_cursor, limit);
}

}  // namespace mysql_queries
