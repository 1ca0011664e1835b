/*
 * Fills a struct from the pairs of a query string, using the reflected description of its fields.
 * read_into matches each key to a field and hands the text to read_field, which sends a first
 * value to read_value and a repeated one to the field's list. read_value chooses by kind and calls
 * itself for the content of optionals and lists. Values are written through untyped pointers, so
 * the type passed along must describe the object exactly. The first error ends the work, and
 * fields read before it keep their new values.
 */
#include "lib/query_string/query_string.h"

#include <charconv>

#include "lib/http/headers.h"
#include "lib/reflect/numbers.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

namespace query_string {

using reflect::Kind;
using reflect::Type;

static std::unexpected<ReadError> failure(std::string message) {
  return std::unexpected(ReadError{std::move(message)});
}

static Result<void, ReadError> read_integer(std::string_view text, const Type& type, void* value) {
  if (text.empty()) return failure("cannot parse integer from empty string");
  // For an unsigned type, a minus sign stays among the digits, so "-5" is refused as an invalid
  // digit.
  bool negative = text[0] == '-' && type.is_signed;
  auto digits = text.substr(negative || text[0] == '+');
  // from_chars would stop at the first other character and accept "12x". After this check, it can
  // only fail because the number is too large.
  if (digits.empty() || digits.find_first_not_of("0123456789") != digits.npos)
    return failure("invalid digit found in string");
  // Shifts out the bits that the type lacks: a signed type of one byte shifts by 64 - 8 + 1 = 57,
  // which leaves 127, and an unsigned one by 56, which leaves 255.
  uint64_t number = 0, largest = ~uint64_t(0) >> (64 - type.size * 8 + type.is_signed);
  auto parsed = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // A negative number may be larger by one: for one signed byte, 128 passes with a minus sign and
  // becomes -128.
  if (parsed.ec != std::errc() || number > largest + negative)
    return failure(negative ? "number too small to fit in target type" : "number too large to fit in target type");
  reflect::write_integer(type, value, negative ? -number : number);
  return {};
}

static Result<void, ReadError> read_real(std::string_view text, const Type& type, void* value) {
  double number = 0;
  auto parsed = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be used up, so "1.5x" is an error.
  bool is_number = parsed.ec == std::errc() && parsed.ptr == text.data() + text.size();
  if (!is_number || !reflect::write_finite_real(type, value, number)) return failure("invalid float literal");
  return {};
}

static Result<void, ReadError> read_word(std::string_view text, const Type& type, void* value) {
  // The position of the word in the list is the number that gets stored, so the order of
  // json_words matters.
  for (size_t i = 0; i < type.json_words.size(); ++i)
    if (type.json_words[i] == text) return reflect::write_integer(type, value, i), Result<void, ReadError>();
  return failure(
      fmt::format("unknown variant `{}`, expected {}", repeated_text(text), reflect::one_of(type.json_words)));
}

Result<void, ReadError> read_value(std::string_view text, const Type& type, void* value) {
  switch (type.kind) {
    case Kind::Boolean:
      if (text != "true" && text != "false") return failure("provided string was not `true` or `false`");
      *static_cast<bool*>(value) = text == "true";
      return {};
    case Kind::Integer: return read_integer(text, type, value);
    case Kind::Real: return read_real(text, type, value);
    case Kind::Text: static_cast<std::string*>(value)->assign(text); return {};
    case Kind::Word: return read_word(text, type, value);
    // An empty text doesn't mean "no value": for an optional integer, it fails in read_integer.
    case Kind::Optional: return read_value(text, type.element(), type.emplace(value));
    case Kind::List: return read_value(text, type.element(), type.append(value));
    case Kind::DateTime:
      if (auto time = parse_rfc3339(text)) return *static_cast<::DateTime*>(value) = *time, Result<void, ReadError>();
      return failure("input contains invalid characters");
    case Kind::Date:
      if (auto date = parse_date(text)) return *static_cast<::Date*>(value) = *date, Result<void, ReadError>();
      return failure("input contains invalid characters");
    case Kind::Map:
    case Kind::Record:
    case Kind::Choice:
    case Kind::Custom: break;
  }
  return failure("invalid type: string " + quoted_text(repeated_text(text)));
}

// Returns the list to which a repeated key adds its value, or null if the field is not a list.
static void* list_in(const Type& type, void* value) {
  if (type.kind == Kind::List) return value;
  if (type.kind != Kind::Optional || type.element().kind != Kind::List) return nullptr;
  // The optional holds a list by now, because reading the first value emplaced it.
  return const_cast<void*>(type.get(value));
}

static Result<void, ReadError> read_field(std::string_view given, const reflect::Field& field, void* place,
                                          bool is_given_again) {
  const Type& type = field.type();
  if (!is_given_again) return read_value(given, type, place);
  void* list = list_in(type, place);
  if (!list) return failure(fmt::format("duplicate field `{}`", field.key));
  // Adds to the list inside an optional directly, instead of calling emplace a second time.
  return read_value(given, type.kind == Kind::List ? type : type.element(), list);
}

Result<void, ReadError> read_into(std::string_view text, const Type& record, void* value) {
  std::vector<bool> seen(record.fields.size());
  for (const auto& [key, given] : http::parse_query(text)) {
    for (size_t i = 0; i < record.fields.size(); ++i) {
      const auto& field = record.fields[i];
      // Without the check for an empty alias, an empty key would match every field that has none.
      if (field.key != key && (field.alias.empty() || field.alias != key)) continue;
      auto read = read_field(given, field, static_cast<char*>(value) + field.offset, seen[i]);
      // The error names the field's main key, even if the text used the alias.
      if (!read) return fail(ReadError{std::move(read.error().message), std::string(field.key)});
      seen[i] = true;
      break;
    }
  }
  // Fields that may be missing keep the value that the caller gave them.
  for (size_t i = 0; i < seen.size(); ++i)
    if (!seen[i] && !record.fields[i].type().may_be_missing)
      return failure(fmt::format("missing field `{}`", record.fields[i].key));
  return {};
}

}  // namespace query_string
