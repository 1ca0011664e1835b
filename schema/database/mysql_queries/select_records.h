#pragma once
// "SELECT … FROM table AS m …" for whatever record a query wants: a column for each field and only the joins that these
// need. A table says once where the fields come from that aren't columns of its own; the query adds its conditions:
//
//   db.fetch_all<MediaFile>(select_records<MediaFile>(media_files) + "WHERE m.token = ?", token)
#include "lib/reflect/type.h"

namespace mysql_queries {

struct RecordSource {
  struct Field {
    std::string_view name, column;
  };
  struct Join {
    std::string_view alias, sql;  // "users AS creator ON …", which finds one row at most
    bool is_required = false;     // without it there is no record
  };
  std::string_view table;
  std::span<const Field> fields;
  std::span<const Join> joins;
};

std::string select_records(const RecordSource& source, const reflect::Type& record);

template <class Record>
std::string select_records(const RecordSource& source) {
  return select_records(source, reflect::type_of<Record>());
}

// For the condition of a read that shows nothing deleted.
inline constexpr std::string_view row_is_live = "m.user_deleted_at IS NULL AND m.mod_deleted_at IS NULL";

}  // namespace mysql_queries
