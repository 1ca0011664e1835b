#pragma once
// Several rows at once. Their columns are the fields of Row. Thousands of rows take more than one statement, so insert
// these in a transaction. Gives the number of rows that the server counts as inserted or changed.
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
