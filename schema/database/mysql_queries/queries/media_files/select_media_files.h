#pragma once
// "SELECT … FROM media_files AS m …" for whatever record a query wants: a column for each field and only the joins that
// these need. Every join finds one row at most, deleted ones too. Conditions follow:
//
//   db.fetch_all<MediaFile>(select_media_files<MediaFile>() + "WHERE m.token = ?", token)
#include "lib/reflect/type.h"

namespace mysql_queries {

std::string select_media_files(const reflect::Type& record);

template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_media_files(reflect::type_of<Record>());
  return sql;
}

// For the condition of a read that shows no deleted files.
inline constexpr std::string_view media_file_is_live = "m.user_deleted_at IS NULL AND m.mod_deleted_at IS NULL";

}  // namespace mysql_queries
