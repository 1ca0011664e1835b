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

// If at least this many files have the tag, it is faster to search the user's own files, from the newest on, than to
// sort all files with the tag.
static constexpr uint64_t many_links = 20'000;

static Result<std::vector<MediaFileListRow>, DatabaseError> list_linked(Transactor db, std::string_view is_wanted,
                                                                        const mysql::Parameter& value,
                                                                        const UserToken& user,
                                                                        std::optional<uint64_t> maybe_cursor,
                                                                        uint32_t limit) {
  auto links = fmt::format("FROM media_file_tags AS link WHERE {}", is_wanted);
  auto last_of_many = fmt::format("SELECT 1 {} LIMIT 1 OFFSET ?", links);
  bool are_many = TRY(db.fetch_optional<uint64_t>(last_of_many, value, many_links - 1)).has_value();
  // This condition refers to the file, so that the database can't collect all links before it searches the files.
  if (are_many) links += " AND link.user_token = m.maybe_creator_user_token";
  Conditions conditions;
  conditions.add(fmt::format("m.token IN (SELECT link.media_file_token {})", links), value);
  return list_own(db, {are_many ? own_files_by_id : std::string_view()}, std::move(conditions), user, maybe_cursor,
                  limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_with_tag_for_user(
    Transactor db, const TagToken& tag, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return list_linked(db, "link.tag_token = ?", tag, user, maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_tagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return list_linked(db, "link.user_token = ?", user, user, maybe_cursor, limit);
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_untagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  Conditions conditions;
  // Don't replace this with NOT EXISTS: the database server would first collect all users' tagged files.
  conditions.add("link.tag_token IS NULL");
  auto joins =
      fmt::format("{} LEFT OUTER JOIN media_file_tags AS link ON link.media_file_token = m.token", own_files_by_id);
  return list_own(db, {joins}, std::move(conditions), user, maybe_cursor, limit);
}

}  // namespace mysql_queries
