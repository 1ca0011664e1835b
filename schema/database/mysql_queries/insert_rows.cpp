/*
 * Builds multi-row INSERT statements from rows whose type is known only through reflection. The
 * column list and the tuple of placeholders are made once, then each batch repeats the tuple and
 * binds its values in the same field order.
 */
#include "schema/database/mysql_queries/insert_rows.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> insert_rows(Transactor db, std::string_view insert_into, const reflect::Type& list,
                                            const void* rows, std::string_view on_duplicate) {
  constexpr size_t most_values = 65535;  // in one statement
  const auto fields = list.element().fields;
  // Row needs at least one field, or this divides by zero. With 4 fields a statement takes 16383
  // rows, so 40000 rows go out as 16383, 16383 and 7234.
  const size_t most_rows = most_values / fields.size(), count = list.count(rows);
  std::string columns;
  for (const reflect::Field& field : fields) columns += fmt::format("{}{}", columns.empty() ? "" : ", ", field.name);
  const auto tuple = fmt::format("({})", mysql::placeholders(fields.size()));

  uint64_t rows_affected = 0;
  for (size_t row = 0; row < count;) {
    std::string tuples;
    mysql::Parameters values;
    for (size_t end = std::min(row + most_rows, count); row < end; ++row) {
      tuples += (tuples.empty() ? "" : ", ") + tuple;
      auto place = static_cast<const char*>(list.at(rows, row));
      for (const reflect::Field& field : fields)
        values.push_back(mysql::Parameter::of(field.type(), place + field.offset));
    }
    auto outcome = TRY(
        db.execute(fmt::format("{} ({}) VALUES {} {}", insert_into, columns, tuples, on_duplicate), std::move(values)));
    rows_affected += outcome.rows_affected;
  }
  return rows_affected;
}

}  // namespace mysql_queries
