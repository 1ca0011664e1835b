/*
 * Converts a statement's parameters into the array of bindings that the client library reads when
 * it executes the statement, and builds the matching list of question marks for the SQL text. A
 * binding holds only a pointer: numbers and text are read straight from the parameter, while dates
 * are first broken down into times_. So the parameters and the Bindings object must both stay in
 * place until the statement has been executed.
 */
#include "lib/mysql/parameters.h"

#include "lib/text/utf8.h"

namespace mysql {

std::string placeholders(size_t count) {
  std::string list;
  // A count of 3 gives "?, ?, ?", and 0 gives an empty string.
  for (size_t i = 0; i < count; ++i) list += i ? ", ?" : "?";
  return list;
}

static MYSQL_TIME broken_down(DateTime time) {
  // Rounding down, not toward zero, keeps the time of day from being negative before 1970.
  auto day = std::chrono::floor<std::chrono::days>(time);
  std::chrono::year_month_day date(day);
  std::chrono::hh_mm_ss clock(time - day);
  MYSQL_TIME parts{};
  parts.year = int(date.year());
  parts.month = unsigned(date.month());
  parts.day = unsigned(date.day());
  parts.hour = clock.hours().count();
  parts.minute = clock.minutes().count();
  parts.second = clock.seconds().count();
  return parts;
}

// Both vectors get their final size here, because bindings point at elements of times_, which
// would move if it grew.
Bindings::Bindings(const Parameters& parameters) : bindings_(parameters.size()), times_(parameters.size()) {
  for (size_t i = 0; i < parameters.size(); ++i) {
    const Parameter& parameter = parameters[i];
    MYSQL_BIND& binding = bindings_[i];
    binding.buffer = const_cast<uint64_t*>(&parameter.number_);
    switch (parameter.kind_) {
      case Parameter::Kind::Null: binding.buffer_type = MYSQL_TYPE_NULL; break;
      case Parameter::Kind::Signed: binding.buffer_type = MYSQL_TYPE_LONGLONG; break;
      case Parameter::Kind::Unsigned:
        binding.buffer_type = MYSQL_TYPE_LONGLONG;
        binding.is_unsigned = true;
        break;
      case Parameter::Kind::Real: binding.buffer_type = MYSQL_TYPE_DOUBLE; break;
      case Parameter::Kind::DateTime:
      case Parameter::Kind::Date:
        binding.buffer_type = parameter.kind_ == Parameter::Kind::Date ? MYSQL_TYPE_DATE : MYSQL_TYPE_DATETIME;
        times_[i] = broken_down(parameter.time_);
        binding.buffer = &times_[i];
        break;
      case Parameter::Kind::Text:
        // The server would reject bytes such as digests if they were sent as text.
        binding.buffer_type = is_utf8(parameter.text_) ? MYSQL_TYPE_STRING : MYSQL_TYPE_BLOB;
        binding.buffer = const_cast<char*>(parameter.text_.data());
        binding.buffer_length = parameter.text_.size();
        break;
    }
  }
}

}  // namespace mysql
