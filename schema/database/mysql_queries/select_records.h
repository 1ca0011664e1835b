#pragma once
// select_records() builds "SELECT … FROM table AS m …" for any record. It selects one column per field and adds only
// the joins that these columns need. The RecordSource of a table says where fields come from that aren't columns of the
// table. The query adds its conditions:
//
//   db.fetch_all<MediaFile>(select_records<MediaFile>(media_files) + "WHERE m.token = ?", token)
#include "schema/database/mysql_queries/conditions.h"
#include "schema/database/mysql_queries/pages.h"

namespace mysql_queries {

// The condition that excludes deleted rows.
inline constexpr std::string_view row_is_live = "m.user_deleted_at IS NULL AND m.mod_deleted_at IS NULL";
// Returns " AND " and that condition, to append it to others. Returns an empty text if the caller may see deleted rows.
inline std::string and_live_unless(bool can_see_deleted) {
  return can_see_deleted ? "" : fmt::format(" AND {}", row_is_live);
}

struct RecordSource {
  struct Field {
    std::string_view name, column;
  };
  struct Join {
    std::string_view alias, sql;  // "users AS creator ON …", which finds one row at most
    bool is_required = false;     // records without a match are left out
    bool is_live_only = false;    // deleted rows don't match
  };
  std::string_view table;
  std::span<const Field> fields;
  std::span<const Join> joins;
  std::string_view is_live = row_is_live;
};
constexpr RecordSource::Join live(RecordSource::Join join) { return join.is_live_only = true, join; }

std::string select_records(const RecordSource& source, const reflect::Type& record);

template <class Record>
std::string select_records(const RecordSource& source) {
  return select_records(source, reflect::type_of<Record>());
}

// ---- pages of live rows, sorted by id or by age ----

// Additions to the inner SELECT, which finds the rows of the page.
struct PageSource {
  std::string_view joins = {};    // joins that decide which rows are found, or the index to use
  std::string_view columns = {};  // columns of these joins for fields of the record, each after a comma
};

// Builds a SELECT that finds the rows of the page first, so that the source's other tables are joined for these rows
// only.
std::string select_page(const RecordSource& source, const reflect::Type& record, const PageSource& sought,
                        std::string_view conditions, std::string_view order);

template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_page(Transactor db, const RecordSource& source,
                                                      const PageSource& sought, Conditions conditions,
                                                      const KeysetPage& page) {
  conditions.add(page.condition(), page.cursor_id());
  conditions.values.emplace_back(page.limit);
  auto sql = select_page(source, reflect::type_of<Record>(), sought, conditions.sql,
                         page.is_ascending() ? "m.id ASC" : "m.id DESC");
  return db.fetch_all<Record>(sql, std::move(conditions.values));
}
template <class Record>
Result<std::vector<Record>, DatabaseError> fetch_page(Transactor db, const RecordSource& source,
                                                      const PageSource& sought, Conditions conditions,
                                                      const OffsetPage& page) {
  auto order = page.sort_ascending ? "m.created_at ASC, m.id ASC" : "m.created_at DESC, m.id DESC";
  conditions.sql += fmt::format(" ORDER BY {} LIMIT ? OFFSET ?", order);
  conditions.values.insert(conditions.values.end(), {page.limit, page.offset});
  return db.fetch_all<Record>(select_page(source, reflect::type_of<Record>(), sought, conditions.sql, order),
                              std::move(conditions.values));
}
// Counts the rows on all pages.
Result<uint64_t, DatabaseError> count_rows(Transactor db, const RecordSource& source, const PageSource& sought,
                                           const Conditions& conditions);

}  // namespace mysql_queries
