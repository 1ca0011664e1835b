#pragma once
// The select of media_files for a record, and conditions for what follows:
//
//   db.fetch_all<MediaFile>(select_media_files<MediaFile>() + "WHERE m.token = ?", token)
#include "schema/database/mysql_queries/conditions.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

std::string select_media_files(const reflect::Type& record);

template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_media_files(reflect::type_of<Record>());
  return sql;
}

// ---- pages ----

// Where the files of a page are sought.
struct MediaFileSource {
  std::string_view joins = {};    // tables that tell which files there are, or the index to use
  std::string_view columns = {};  // of these tables, for fields of the record
};
std::string media_file_page(std::string_view select, const MediaFileSource& source, std::string_view conditions,
                            std::string_view order);

// A page of the live files that meet the conditions, by id or by age. It is found first, so that all else is joined for
// its rows only.
template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_media_file_page(Transactor db, const MediaFileSource& source,
                                                                 Conditions conditions, const KeysetPage& page) {
  conditions.add(page.condition(), page.cursor_id());
  conditions.values.emplace_back(page.limit);
  return db.fetch_all<Record>(media_file_page(select_media_files<Record>(), source, conditions.sql,
                                              page.is_ascending() ? "m.id ASC" : "m.id DESC"),
                              std::move(conditions.values));
}
template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_media_file_page(Transactor db, const MediaFileSource& source,
                                                                 Conditions conditions, const OffsetPage& page) {
  auto order = page.sort_ascending ? "m.created_at ASC, m.id ASC" : "m.created_at DESC, m.id DESC";
  conditions.sql += fmt::format(" ORDER BY {} LIMIT ? OFFSET ?", order);
  conditions.values.insert(conditions.values.end(), {page.limit, page.offset});
  return db.fetch_all<Record>(media_file_page(select_media_files<Record>(), source, conditions.sql, order),
                              std::move(conditions.values));
}

}  // namespace mysql_queries
