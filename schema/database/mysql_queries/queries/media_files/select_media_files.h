#pragma once
// The select of media_files for a record, and conditions for what follows:
//
//   db.fetch_all<MediaFile>(select_media_files<MediaFile>() + "WHERE m.token = ?", token)
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

std::string select_media_files(const reflect::Type& record);

template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_media_files(reflect::type_of<Record>());
  return sql;
}

// Of the live files that a condition leaves, a page from the newest to older ones. The next page holds only smaller ids
// than the cursor. `condition` may begin with joins and goes on from "WHERE".
template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_newest_media_files(Transactor db, std::string_view condition,
                                                                    mysql::Parameters values,
                                                                    std::optional<uint64_t> maybe_cursor,
                                                                    uint32_t limit) {
  values.insert(values.end(), {cursor_or_newest(maybe_cursor), limit});
  return db.fetch_all<Record>(fmt::format("{}{} AND {} AND m.id < ? ORDER BY m.id DESC LIMIT ?",
                                          select_media_files<Record>(), condition, row_is_live),
                              std::move(values));
}

}  // namespace mysql_queries
