#pragma once
// Inserts several rows at once. The fields of Row are named like the columns. Thousands of rows need more than one
// statement, so insert them in a transaction. Returns the number of affected rows as the server counts them: a row that
// ON DUPLICATE KEY UPDATE has changed counts as 2.
//
//   insert_rows(db, "INSERT IGNORE INTO media_file_tags", links);
#include "lib/mysql/mysql.h"

namespace mysql_queries {

Result<uint64_t, DatabaseError> insert_rows(Transactor db, std::string_view insert_into, const reflect::Type& list,
                                            const void* rows, std::string_view on_duplicate);

template <class Row>
Result<uint64_t, DatabaseError> insert_rows(Transactor db, std::string_view insert_into, const std::vector<Row>& rows,
                                            std::string_view on_duplicate = "") {
  return insert_rows(db, insert_into, reflect::type_of<std::vector<Row>>(), &rows, on_duplicate);
}

}  // namespace mysql_queries
