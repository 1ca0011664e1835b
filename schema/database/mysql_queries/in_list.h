#pragma once
// Queries with a list of values. Write the list as IN ({}), after all other placeholders, because its values are bound
// last. If the list is empty, no statement is sent, and the result is empty or 0.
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

// Returns the values for an IN list, padded to a power of two with copies of the last one. Otherwise, each length of
// the list would be another statement to prepare and cache. Lists of more than 512 values are rare and are not padded,
// because the server may plan longer lists differently.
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

// Sorts the rows by the position of their key in the list. The server returns them in any order.
template <class Row, class T, class Key = std::identity>
void sort_like(const std::vector<T>& list, std::vector<Row>& rows, Key key = {}) {
  std::map<T, size_t> positions;
  for (const T& value : list) positions.emplace(value, positions.size());
  std::ranges::sort(rows, {}, [&](const Row& row) { return positions[std::invoke(key, row)]; });
}

// Returns the number of rows that the statement matched, including those that an UPDATE did not change.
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
