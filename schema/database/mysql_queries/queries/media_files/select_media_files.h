#pragma once
// "SELECT … FROM media_files AS m …" for whatever record a query wants: a column for each field and only the joins that
// these need. Every join finds one row at most, deleted ones too. Conditions follow:
//
//   db.fetch_all<MediaFile>(select_media_files<MediaFile>() + "WHERE m.token = ?", token)
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"

namespace mysql_queries {

std::string select_media_files(const reflect::Type& record);

template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_media_files(reflect::type_of<Record>());
  return sql;
}

// For the condition of a read that shows no deleted files.
inline constexpr std::string_view media_file_is_live = "m.user_deleted_at IS NULL AND m.mod_deleted_at IS NULL";

// Of the live files that a condition leaves, a page from the newest to older ones. The next page holds only smaller ids
// than the cursor. `condition` may begin with joins and goes on from "WHERE".
template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_newest_media_files(Transactor db, std::string_view condition,
                                                                    mysql::Parameters values,
                                                                    std::optional<uint64_t> maybe_cursor,
                                                                    uint32_t limit) {
  values.insert(values.end(), {cursor_or_newest(maybe_cursor), limit});
  return db.fetch_all<Record>(fmt::format("{}{} AND {} AND m.id < ? ORDER BY m.id DESC LIMIT ?",
                                          select_media_files<Record>(), condition, media_file_is_live),
                              std::move(values));
}

}  // namespace mysql_queries
