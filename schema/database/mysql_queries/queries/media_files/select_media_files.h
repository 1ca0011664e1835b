#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource media_files, everybodys_media_files;

// For a user's own files by id: left to itself, the server may go through everybody's newer ones first.
inline constexpr std::string_view own_files_by_id = "FORCE INDEX (fk_maybe_creator_user_token)",
                                  own_files_of_a_class_by_id = "FORCE INDEX (maybe_creator_user_token_media_class_id)";

// For conditions to follow: select_media_files<MediaFile>() + "WHERE m.token = ?"
template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_records<Record>(media_files);
  return sql;
}

}  // namespace mysql_queries
