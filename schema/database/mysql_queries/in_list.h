#pragma once
// Statements about any of a list, which stands behind all other values as IN ({}). An empty list asks nothing.
//
//   fetch_in<TagRow>(db, "SELECT … FROM tags WHERE creator_user_token = ? AND token IN ({})", {owner}, tokens)
#include <bit>
#include <map>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

template <class List>
mysql::Parameters with_list(mysql::Parameters others, const List& list) {
  others.insert(others.end(), list.begin(), list.end());
  return others;
}

// The values for an IN list, with the last one repeated up to a power of two: each length is a statement of its own to
// prepare and keep. Very long lists are rare and stay as they are, for the server reads them in another way.
template <class List>
mysql::Parameters padded(const List& list) {
  mysql::Parameters values(list.begin(), list.end());
  if (values.empty() || values.size() > 512) return values;
  values.resize(std::bit_ceil(values.size()), mysql::Parameter(values.back()));
  return values;
}

template <class Row, class List>
Result<std::vector<Row>, DatabaseError> fetch_in(Transactor db, std::string_view sql, mysql::Parameters others,
                                                 const List& list) {
  if (list.empty()) return {};
  auto values = padded(list);
  return db.fetch_all<Row>(fmt::format(fmt::runtime(sql), mysql::placeholders(values.size())),
                           with_list(std::move(others), values));
}

// Puts rows, which the server gives in any order, into that of the list that was asked for.
template <class Row, class T, class Key = std::identity>
void sort_like(const std::vector<T>& list, std::vector<Row>& rows, Key key = {}) {
  std::map<T, size_t> positions;
  for (const T& value : list) positions.emplace(value, positions.size());
  std::ranges::sort(rows, {}, [&](const Row& row) { return positions[std::invoke(key, row)]; });
}

// Gives the number of rows that it met.
template <class List>
Result<uint64_t, DatabaseError> execute_in(Transactor db, std::string_view sql, mysql::Parameters others,
                                           const List& list) {
  if (list.empty()) return 0;
  auto values = padded(list);
  auto outcome = TRY(db.execute(fmt::format(fmt::runtime(sql), mysql::placeholders(values.size())),
                                with_list(std::move(others), values)));
  return outcome.rows_affected;
}

}  // namespace mysql_queries
