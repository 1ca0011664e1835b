#pragma once
// Statements about any of a list, which stands behind all other values as IN ({}). An empty list asks nothing.
//
//   fetch_in<TagRow>(db, "SELECT … FROM tags WHERE creator_user_token = ? AND token IN ({})", {owner}, tokens)
#include <unordered_map>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

template <class List>
mysql::Parameters with_list(mysql::Parameters others, const List& list) {
  others.insert(others.end(), list.begin(), list.end());
  return others;
}

template <class Row, class List>
Result<std::vector<Row>, DatabaseError> fetch_in(Transactor db, std::string_view sql, mysql::Parameters others,
                                                 const List& list) {
  if (list.empty()) return {};
  return db.fetch_all<Row>(fmt::format(fmt::runtime(sql), mysql::placeholders(list.size())),
                           with_list(std::move(others), list));
}

// Puts rows, which the server gives in any order, into that of the list that was asked for.
template <class Row, class T, class Key = std::identity>
void sort_like(const std::vector<T>& list, std::vector<Row>& rows, Key key = {}) {
  std::unordered_map<T, size_t> positions;
  for (const T& value : list) positions.emplace(value, positions.size());
  std::ranges::sort(rows, {}, [&](const Row& row) { return positions[std::invoke(key, row)]; });
}

// Gives the number of rows that it met.
template <class List>
Result<uint64_t, DatabaseError> execute_in(Transactor db, std::string_view sql, mysql::Parameters others,
                                           const List& list) {
  if (list.empty()) return 0;
  auto outcome = TRY(
      db.execute(fmt::format(fmt::runtime(sql), mysql::placeholders(list.size())), with_list(std::move(others), list)));
  return outcome.rows_affected;
}

}  // namespace mysql_queries
