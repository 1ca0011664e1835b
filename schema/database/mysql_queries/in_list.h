#pragma once
// Statements about any of a list, which stands behind all other values as IN ({}). An empty list asks nothing.
//
//   fetch_in<TagRow>(db, "SELECT … FROM tags WHERE creator_user_token = ? AND token IN ({})", {owner}, tokens)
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
