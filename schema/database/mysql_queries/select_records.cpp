/*
 * Builds SELECT texts for records that are described by reflection. The column list is made first,
 * because select_records() then searches it for the aliases of the joins to decide which ones to
 * add. Page and count queries take their FROM clause from the same function, so with equal
 * conditions a total covers the rows that the pages show.
 */
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// Flattens nested records: their fields go into the same list, and the name of the outer field is
// dropped.
static void add_columns(const RecordSource& source, const reflect::Type& record, std::string& columns) {
  for (const reflect::Field& field : record.fields) {
    if (field.type().kind == reflect::Kind::Record) {
      add_columns(source, field.type(), columns);
      continue;
    }
    if (!columns.empty()) columns += ", ";
    auto found = std::ranges::find(source.fields, field.name, &RecordSource::Field::name);
    // A field "token" without an entry becomes "m.token". An entry {"creator_name",
    // "creator.name"} gives "creator.name AS creator_name".
    columns += found == source.fields.end() ? fmt::format("m.{}", field.name)
                                            : fmt::format("{} AS {}", found->column, field.name);
  }
}

static bool is_used(std::string_view alias, std::string_view columns) {
  auto use = fmt::format("{}.", alias);
  // Checks the character before each hit, so that the alias "creator" isn't found in "m.id,
  // old_creator.id", where '_' precedes it.
  for (size_t at = columns.find(use); at != columns.npos; at = columns.find(use, at + 1))
    if (at == 0 || columns[at - 1] == ' ' || columns[at - 1] == '(') return true;
  return false;
}

std::string select_records(const RecordSource& source, const reflect::Type& record) {
  std::string columns;
  add_columns(source, record, columns);
  auto sql = fmt::format("SELECT {} FROM {} AS m ", columns, source.table);
  for (const RecordSource::Join& join : source.joins) {
    if (!is_used(join.alias, columns)) continue;
    sql += fmt::format("{} {} ", join.is_required ? "JOIN" : "LEFT OUTER JOIN", join.sql);
    // These conditions extend the ON clause, so join.sql must end with one. In an outer join, a
    // deleted row then yields NULL columns and the record itself stays.
    if (join.is_live_only)
      sql += fmt::format("AND {0}.user_deleted_at IS NULL AND {0}.mod_deleted_at IS NULL ", join.alias);
  }
  return sql;
}

// Includes the required joins, so that rows without a match don't take up places on a page. STRAIGHT_JOIN makes the
// server search the table itself first, by its own keys.
static std::string tables_of(const RecordSource& source, const PageSource& sought) {
  // The caller's joins directly follow "AS m", the place where MySQL expects an index hint.
  auto sql = fmt::format("{} AS m {}", source.table, sought.joins);
  for (const RecordSource::Join& join : source.joins)
    if (join.is_required) sql += fmt::format(" STRAIGHT_JOIN {}", join.sql);
  return sql;
}

std::string select_page(const RecordSource& source, const reflect::Type& record, const PageSource& sought,
                        std::string_view conditions, std::string_view order) {
  // The outer ORDER BY repeats the order because a join doesn't keep the order of its subquery.
  return fmt::format(R"({}
      INNER JOIN (
        SELECT m.id{}
        FROM {}
        WHERE {}{}
      ) AS page ON page.id = m.id
      ORDER BY {})",
                     select_records(source, record), sought.columns, tables_of(source, sought), source.is_live,
                     conditions, order);
}

Result<uint64_t, DatabaseError> count_rows(Transactor db, const RecordSource& source, const PageSource& sought,
                                           const Conditions& conditions) {
  // Nothing separates is_live from the conditions, so their text must begin with its own " AND".
  return db.fetch_one<uint64_t>(
      fmt::format("SELECT COUNT(*) FROM {} WHERE {}{}", tables_of(source, sought), source.is_live, conditions.sql),
      conditions.values);
}

}  // namespace mysql_queries
