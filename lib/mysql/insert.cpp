// Inserts a record as a row.
#include "lib/json/json.h"
#include "lib/mysql/mysql.h"
#include "lib/reflect/numbers.h"

using reflect::Type;

mysql::Parameter mysql::Parameter::of(const Type& type, const void* value) {
  using Kind = reflect::Kind;
  switch (type.kind) {
    case Kind::Boolean: return *static_cast<const bool*>(value);
    case Kind::Integer:
      return type.is_signed ? Parameter(reflect::read_signed(type, value))
                            : Parameter(reflect::read_unsigned(type, value));
    case Kind::Real: return type.size == 4 ? *static_cast<const float*>(value) : *static_cast<const double*>(value);
    case Kind::Text: return *static_cast<const std::string*>(value);
    case Kind::Word: return type.words[reflect::read_unsigned(type, value)];
    case Kind::DateTime: return *static_cast<const ::DateTime*>(value);
    case Kind::Date: return *static_cast<const ::Date*>(value);
    case Kind::Optional: {
      const void* element = type.get(value);
      return element ? of(type.element(), element) : Parameter(std::nullopt);
    }
    default: {
      std::string json;
      json::write_to(json, type, value);
      return json;
    }
  }
}

static void add_columns(const Type& record, const void* value, std::string& columns, mysql::Parameters& parameters) {
  for (const reflect::Field& field : record.fields) {
    const Type& type = field.type();
    const void* place = static_cast<const char*>(value) + field.offset;
    if (type.kind == reflect::Kind::Record) {
      add_columns(type, place, columns, parameters);
      continue;
    }
    columns += fmt::format("{}{} = ?", columns.empty() ? "" : ", ", field.name);
    parameters.push_back(mysql::Parameter::of(type, place));
  }
}

Result<mysql::Outcome, DatabaseError> Transactor::insert(std::string_view table, const Type& record,
                                                         const void* row) const {
  std::string columns;
  mysql::Parameters parameters;
  add_columns(record, row, columns, parameters);
  return run(fmt::format("INSERT INTO {} SET {}", table, columns), parameters, nullptr, nullptr, nullptr);
}
