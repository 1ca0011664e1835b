// Reads the rows of a result into records.
#include <charconv>

#include "lib/json/json.h"
#include "lib/mysql/session.h"
#include "lib/reflect/numbers.h"
#include "lib/runtime/offload_if_many.h"

namespace mysql {
namespace {

using reflect::Kind;
using reflect::Type;

// A field at any depth of nesting. Its offset counts from the start of the outermost record, so
// that one addition to the row's address finds it.
struct Place {
  std::string_view name;
  const Type* type;
  size_t offset;
};

// Lists the fields of a record. A nested record is replaced by its own fields.
void flatten(const Type& record, size_t offset, std::vector<Place>& places) {
  for (const reflect::Field& field : record.fields) {
    const Type& type = field.type();
    // A record at offset 16 whose own field is at offset 8 yields a place at 24. The name of the
    // nested record is dropped, so its fields match columns by their own names alone.
    if (type.kind == Kind::Record) flatten(type, offset + field.offset, places);
    else places.push_back({field.name, &type, offset + field.offset});
  }
}

// The form in which the client library returns the values of a column.
enum class Form : uint8_t { Integer, Real, Decimal, Time, Text };

// Types that are not listed, such as JSON, blobs and TIME, are fetched as text.
Form form_of(enum_field_types type) {
  switch (type) {
    case MYSQL_TYPE_TINY:
    case MYSQL_TYPE_SHORT:
    case MYSQL_TYPE_INT24:
    case MYSQL_TYPE_LONG:
    case MYSQL_TYPE_LONGLONG:
    case MYSQL_TYPE_YEAR: return Form::Integer;
    case MYSQL_TYPE_FLOAT:
    case MYSQL_TYPE_DOUBLE: return Form::Real;
    case MYSQL_TYPE_DECIMAL:
    case MYSQL_TYPE_NEWDECIMAL: return Form::Decimal;
    case MYSQL_TYPE_DATE:
    case MYSQL_TYPE_DATETIME:
    case MYSQL_TYPE_TIMESTAMP: return Form::Time;
    default: return Form::Text;
  }
}

// A column of the result, with the buffers for its value in the current row. Each fetch overwrites
// the length, the null flag and the values through pointers that bind() has handed out.
struct Column {
  std::string_view name;
  const Type* type = nullptr;  // of the field; null if no field has the column's name
  size_t offset = 0;
  Form form = Form::Text;
  bool is_unsigned = false;
  my_bool is_null = false;
  unsigned long length = 0;
  union {
    uint64_t integer = 0;
    double real;
  };
  MYSQL_TIME time{};
};

// Call begin() once, then read_some() until it returns false. Between two calls, one row may be
// fetched but unread, and its values stay in columns_.
class RowReader {
 public:
  RowReader(MYSQL_STMT* statement, const Type& row) : statement_(statement), row_(row) {}

  Result<void, DatabaseError> begin() {
    TRY(assign_columns());
    bind();
    return {};
  }

  // Reads rows until the next one would exceed `most_steps`, of a few microseconds each. Returns false if there are no
  // more rows, or if no more are wanted.
  Result<bool, DatabaseError> read_some(size_t most_steps, void* (*append)(void* rows), void* rows) {
    // The flag is reset only after a row has been read. When the limit is hit, it stays set, so
    // the next call starts with that row instead of fetching past it.
    for (size_t steps = 0;; is_fetched_ = false) {
      if (!is_fetched_ && !TRY(fetch())) return false;
      steps += steps_of_row();
      if (steps > most_steps) return true;
      void* row = append(rows);
      if (!row) return false;
      TRY(read_row(row));
    }
  }
  // Must follow a fetch, which sets the lengths. A row of 100 bytes counts as 1 step, and one of
  // 3,000 bytes as 1 + 2 = 3. No row is free, so a limit of 0 reads none.
  size_t steps_of_row() const {
    size_t bytes = 0;
    for (const Column& column : columns_) bytes += column.length;
    return 1 + bytes / 1024;
  }

 private:
  Result<bool, DatabaseError> fetch() {
    int status = mysql_stmt_fetch(statement_);
    // Truncation is no error here, because text and decimal columns are bound without a buffer and
    // text() fetches their values later.
    if (status != 0 && status != MYSQL_NO_DATA && status != MYSQL_DATA_TRUNCATED)
      return wrong(mysql_stmt_error(statement_));  // out of memory
    return is_fetched_ = status != MYSQL_NO_DATA;
  }

  Result<void, DatabaseError> read_row(void* row) {
    // The index is a member because text() needs the number of the column that is being read.
    for (index_ = 0; index_ < columns_.size(); ++index_) {
      Column& column = columns_[index_];
      if (!column.type) continue;
      if (const char* fault = read(column, *column.type, static_cast<char*>(row) + column.offset))
        return wrong(fmt::format("column {}: {}", quoted_text(column.name), fault));
    }
    return {};
  }

  static std::unexpected<DatabaseError> wrong(std::string message) {
    return fail(DatabaseError{.kind = DatabaseError::Kind::ColumnDecode, .message = std::move(message)});
  }

  Result<void, DatabaseError> assign_columns() {
    const MYSQL_FIELD* fields = mariadb_stmt_fetch_fields(statement_);
    columns_.resize(mysql_stmt_field_count(statement_));
    for (size_t i = 0; i < columns_.size(); ++i) {
      columns_[i].name = {fields[i].name, fields[i].name_length};
      columns_[i].form = form_of(fields[i].type);
      columns_[i].is_unsigned = fields[i].flags & UNSIGNED_FLAG;
    }
    // A row that is a single value takes the first column. The others keep a null type and are
    // skipped. There is at least one column, because execute() returns earlier if the statement
    // has none.
    if (row_.kind != Kind::Record) {
      columns_[0].type = &row_;
      return {};
    }
    std::vector<Place> places;
    flatten(row_, 0, places);
    for (size_t i = 0; i < places.size(); ++i) {
      Column* column = column_for(places[i], i);
      if (column) column->type = places[i].type, column->offset = places[i].offset;
      else if (!has_default(*places[i].type))
        return wrong(fmt::format("the query returned no column for {}.{}", row_.name, places[i].name));
    }
    return {};
  }

  // An Optional still needs its column, although its value may be NULL. So a misspelled column
  // name is reported and not mistaken for an absent value.
  static bool has_default(const Type& type) { return type.may_be_missing && type.kind != Kind::Optional; }

  // Tries the field's own position first, which succeeds at once if the query returns the columns
  // in the order of the fields. Columns that already have a field are passed over, so two columns
  // named "id" can serve two fields of that name.
  Column* column_for(const Place& place, size_t likely) {
    auto is_it = [&](const Column& column) { return !column.type && column.name == place.name; };
    if (likely < columns_.size() && is_it(columns_[likely])) return &columns_[likely];
    auto found = std::find_if(columns_.begin(), columns_.end(), is_it);
    return found == columns_.end() ? nullptr : &*found;
  }

  void bind() {
    // The library copies these structures, so they may be local. The pointers in them lead into
    // columns_, which must not be resized from here on.
    std::vector<MYSQL_BIND> bindings(columns_.size());
    for (size_t i = 0; i < columns_.size(); ++i) {
      Column& column = columns_[i];
      MYSQL_BIND& binding = bindings[i];
      binding.length = &column.length;
      binding.is_null = &column.is_null;
      switch (column.form) {
        case Form::Integer:
          binding.buffer_type = MYSQL_TYPE_LONGLONG;
          binding.is_unsigned = column.is_unsigned;
          binding.buffer = &column.integer;
          break;
        case Form::Real:
          binding.buffer_type = MYSQL_TYPE_DOUBLE;
          binding.buffer = &column.real;
          break;
        case Form::Time:
          // DATE columns are bound this way too, so that time() finds the same structure for all
          // of them.
          binding.buffer_type = MYSQL_TYPE_DATETIME;
          binding.buffer = &column.time;
          break;
        case Form::Decimal:
        case Form::Text: binding.buffer_type = MYSQL_TYPE_STRING; break;  // only the length; text() fetches the value
      }
    }
    mysql_stmt_bind_result(statement_, bindings.data());
  }

  void text(const Column& column, std::string& into) {
    // The length comes from the last fetch, so the string gets exactly the size of the value. An
    // empty value needs no further call.
    into.resize(column.length);
    if (into.empty()) return;
    unsigned long length = 0;
    my_bool is_null = false;
    MYSQL_BIND binding{};
    binding.buffer_type = MYSQL_TYPE_STRING;
    binding.buffer = into.data();
    binding.buffer_length = into.size();
    binding.length = &length;
    binding.is_null = &is_null;
    mysql_stmt_fetch_column(statement_, &binding, index_, 0);
  }

  // The result is valid only until the next call, which overwrites scratch_.
  const std::string& text(const Column& column) {
    text(column, scratch_);
    return scratch_;
  }

  // The functions below return what is wrong with the value, or null.
  const char* read(const Column& column, const Type& type, void* into) {
    if (type.kind == Kind::Optional) {
      // The element is created first and read in place. NULL clears the optional, and so does an
      // unreadable value if the type allows that. Otherwise, the fault ends the reading of the
      // rows.
      const char* fault = column.is_null ? nullptr : read(column, type.element(), type.emplace(into));
      if (column.is_null || (fault && type.absent_when_unreadable)) {
        type.clear(into);
        return nullptr;
      }
      return fault;
    }
    if (column.is_null) return "unexpected NULL";
    switch (type.kind) {
      case Kind::Boolean: return boolean(column, *static_cast<bool*>(into));
      case Kind::Integer: return integer(column, type, into);
      case Kind::Real: return real(column, type, into);
      case Kind::Text:
        if (column.form != Form::Text && column.form != Form::Decimal) return "not a text value";
        text(column, *static_cast<std::string*>(into));
        return nullptr;
      case Kind::Word: return word(column, type, into);
      case Kind::DateTime:
      case Kind::Date: return time(column, type, into);
      default: return json_value(column, type, into);
    }
  }

  const char* boolean(const Column& column, bool& into) {
    if (column.form != Form::Integer) return "not a boolean";
    into = column.integer != 0;
    return nullptr;
  }

  const char* integer(const Column& column, const Type& type, void* into) {
    uint64_t number = column.integer;
    // The top bit means a negative number only in a signed column. In an unsigned one, it belongs
    // to a value of 2^63 or more.
    bool is_negative = !column.is_unsigned && static_cast<int64_t>(number) < 0;
    if (column.form == Form::Decimal) {  // such as the result of SUM()
      const std::string& digits = text(column);
      is_negative = digits.starts_with('-');
      // The sign is skipped because from_chars() accepts none for an unsigned number. "-12.00" is
      // parsed as 12 and leaves ".00", which counts as whole. "12.50" leaves ".50" and is refused
      // because of the 5.
      const char *begin = digits.data() + is_negative, *end = digits.data() + digits.size();
      auto [rest, error] = std::from_chars(begin, end, number);
      bool is_whole = std::all_of(rest, end, [](char c) { return c == '.' || c == '0'; });
      // A negative number may have a magnitude of up to 2^63, because the lowest 64-bit integer is
      // -2^63.
      if (error != std::errc() || !is_whole || (is_negative && number > 1ull << 63))
        return "not a whole number, or out of range";
      // "-0" counts as zero, so that unsigned fields accept it too. Other negative numbers are
      // turned into two's complement, the form that integer columns already have.
      is_negative = is_negative && number != 0;
      if (is_negative) number = -number;
    } else if (column.form != Form::Integer) {
      return "not a whole number";
    }
    if (!fits(type, number, is_negative)) return "the number is out of range";
    reflect::write_integer(type, into, number);
    return nullptr;
  }

  static bool fits(const Type& type, uint64_t number, bool is_negative) {
    // The bits that hold the magnitude: 7 for a signed byte. So 127 fits because 127 >> 7 is 0,
    // while 128 >> 7 is 1. At the other end, -128 fits and -129 does not.
    size_t bits = type.size * 8 - type.is_signed;
    // Any negative number fits into a signed 64-bit type. Testing for that first also avoids
    // shifting a signed 1 by 63 bits.
    if (is_negative) return type.is_signed && (bits >= 63 || static_cast<int64_t>(number) >= -(int64_t(1) << bits));
    // Shifting by all 64 bits would be undefined, so that case is decided before the shift.
    return bits == 64 || number >> bits == 0;
  }

  const char* real(const Column& column, const Type& type, void* into) {
    double number = column.real;
    if (column.form == Form::Decimal) {
      const std::string& digits = text(column);
      std::from_chars(digits.data(), digits.data() + digits.size(), number);
    } else if (column.form == Form::Integer) {
      // Without the detour through the signed type, -1 would become about 1.8e19.
      number = column.is_unsigned ? static_cast<double>(column.integer) : static_cast<double>(int64_t(column.integer));
    } else if (column.form != Form::Real) {
      return "not a number";
    }
    if (type.size == sizeof(float)) *static_cast<float*>(into) = static_cast<float>(number);
    else *static_cast<double*>(into) = number;
    return nullptr;
  }

  const char* word(const Column& column, const Type& type, void* into) {
    if (column.form != Form::Text) return "not a text value";
    // The field stores the position in the type's list of words: the second word is written as 1.
    // If the word is unknown, scratch_ still holds it for the message.
    auto found = std::find(type.words.begin(), type.words.end(), text(column));
    if (found == type.words.end()) {
      fault_ = type.column_error(scratch_);
      // The message is kept in a member because only a pointer is returned, which read_row() uses
      // after this function has ended.
      return fault_.c_str();
    }
    reflect::write_integer(type, into, found - type.words.begin());
    return nullptr;
  }

  const char* time(const Column& column, const Type& type, void* into) {
    if (column.form != Form::Time) return "not a date or time";
    const MYSQL_TIME& from = column.time;
    Date date{std::chrono::year(from.year), std::chrono::month(from.month), std::chrono::day(from.day)};
    // Refuses dates that the calendar lacks, such as February 30, and zero dates, whose month and
    // day are 0.
    if (!date.ok()) return "not a valid date";
    // A Date field drops the time of day of the column. A DateTime field keeps it down to whole
    // seconds.
    if (type.kind == Kind::Date) {
      *static_cast<Date*>(into) = date;
      return nullptr;
    }
    *static_cast<DateTime*>(into) = std::chrono::sys_days(date) + std::chrono::hours(from.hour) +
                                    std::chrono::minutes(from.minute) + std::chrono::seconds(from.second);
    return nullptr;
  }

  const char* json_value(const Column& column, const Type& type, void* into) {
    if (column.form != Form::Text) return "not a text value";
    auto read = json::read_into(text(column), type, into);
    if (read) return nullptr;
    fault_ = read.error().display();
    return fault_.c_str();
  }

  MYSQL_STMT* statement_;
  const Type& row_;
  std::vector<Column> columns_;
  size_t index_ = 0;
  bool is_fetched_ = false;  // a row was fetched but not read yet
  // Both are overwritten by later values, so pointers into them must be used before the next
  // column is read.
  std::string scratch_, fault_;
};

}  // namespace

// Many or large rows would block the event loop, so they are read on another thread. This can't be offloaded as long
// work, because a task that holds a connection must not wait for a permit for that. So it is offloaded in small pieces,
// between which other tasks get their permits.
Result<void, DatabaseError> read_rows(MYSQL_STMT* statement, const Type& row, void* (*append)(void* rows), void* rows) {
  using runtime::most_steps_on_event_loop, runtime::most_steps_of_short_work;
  RowReader reader(statement, row);
  TRY(reader.begin());
  // With many rows, the limit of 0 only fetches the first one and leaves it for the other thread.
  // With few rows, they are read right here, unless their size exceeds the limit. The number of
  // rows is known because execute() has stored the whole result before.
  bool has_more = TRY(reader.read_some(
      mysql_stmt_num_rows(statement) <= most_steps_on_event_loop ? most_steps_on_event_loop : 0, append, rows));
  // Here, a fetched row is waiting, and steps_of_row() is its cost. The limit is raised to that
  // cost if necessary, because a row above the limit would otherwise be put off forever. A row of
  // 10 MiB, for example, takes 10,241 steps.
  while (has_more)
    has_more = TRY(runtime::offload(
        [&] { return reader.read_some(std::max(reader.steps_of_row(), most_steps_of_short_work), append, rows); }));
  return {};
}

}  // namespace mysql
