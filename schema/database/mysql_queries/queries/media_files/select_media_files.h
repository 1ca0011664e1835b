#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource media_files, everybodys_media_files;

// For conditions to follow: select_media_files<MediaFile>() + "WHERE m.token = ?"
template <class Record>
const std::string& select_media_files() {
  static const std::string sql = select_records<Record>(media_files);
  return sql;
}

}  // namespace mysql_queries
