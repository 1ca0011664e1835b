#pragma once
// Reads rows as text, so that a test can compare them. The columns are separated by blanks, and those that are NULL are
// omitted.
#include "lib/text/text.h"
#include "tests/testing/test_database.h"

// `from` is a table, optionally followed by conditions and an order.
inline std::vector<std::string> rows_as_text(Transactor db, std::string_view columns, std::string_view from) {
  return must(db.fetch_all<std::string>(fmt::format("SELECT CONCAT_WS(' ', {}) FROM {}", columns, from)));
}

inline std::string newest_row_as_text(Transactor db, std::string_view columns, std::string_view table) {
  return rows_as_text(db, columns, fmt::format("{} ORDER BY id DESC LIMIT 1", table)).at(0);
}

// Returns all rows of a table, the oldest first, with "-" for NULL.
inline std::vector<std::string> rows_with_nulls(Transactor db, std::string_view columns, std::string_view table) {
  std::vector<std::string> shown;
  for (auto column : comma_separated(columns)) shown.push_back(fmt::format("COALESCE({}, '-')", column));
  return rows_as_text(db, fmt::format("{}", fmt::join(shown, ", ")), fmt::format("{} ORDER BY id", table));
}
