#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

// With `everybodys_media_files`, a file keeps its creator's token even if that user no longer exists.
extern const RecordSource media_files, everybodys_media_files;

// The indexes for lists of one user's files by id. Without them, the database may first read all newer files of other
// users.
inline constexpr std::string_view own_files_by_id = "FORCE INDEX (fk_maybe_creator_user_token)",
                                  own_files_of_a_class_by_id = "FORCE INDEX (maybe_creator_user_token_media_class_id)";

// Returns a SELECT to which the caller adds the conditions: select_media_files<MediaFile>() + "WHERE m.token = ?"
template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_records<Record>(media_files);
  return sql;
}

}  // namespace mysql_queries
