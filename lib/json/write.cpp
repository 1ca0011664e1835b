/*
 * Appends values as JSON without whitespace to a string, guided by the same reflect::Type
 * descriptions that the reader uses. write_to() picks the form by kind and calls itself for
 * elements, fields and contents. Strings are copied in runs between the characters that need an
 * escape. The functions for escaped sizes count what write_string() would produce without its
 * quotes, so they must change together with write_escaped().
 */
#include <cmath>

#include "lib/json/escaped_size.h"
#include "lib/json/json.h"
#include "lib/json/unescaped_prefix.h"
#include "lib/reflect/numbers.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

namespace json {

using reflect::Field;
using reflect::Kind;
using reflect::Type;

static void write_escaped(std::string& out, char c) {
  switch (c) {
    case '"': out += "\\\""; return;
    case '\\': out += "\\\\"; return;
    case '\b': out += "\\b"; return;
    case '\f': out += "\\f"; return;
    case '\n': out += "\\n"; return;
    case '\r': out += "\\r"; return;
    case '\t': out += "\\t"; return;
    default: fmt::format_to(std::back_inserter(out), "\\u{:04x}", static_cast<unsigned char>(c));
  }
}

static size_t escaped_size(char c) {
  if (std::string_view("\"\\\b\f\n\r\t").contains(c)) return 2;
  return static_cast<unsigned char>(c) < 0x20 ? 6 : 1;
}

size_t escaped_size(std::string_view text) {
  size_t size = 0;
  for (char c : text) size += escaped_size(c);
  return size;
}

std::string_view truncate_to_escaped_size(std::string_view text, size_t bytes) {
  // Counts the bytes of the original text that fit. For "a", a line break and "b" with a limit of
  // 3, the sizes add up to 1, 3 and 4, so two bytes fit.
  size_t fitting = 0;
  for (size_t size = 0; fitting < text.size(); ++fitting)
    if ((size += escaped_size(text[fitting])) > bytes) break;
  return truncate_bytes(text, fitting);
}

void write_string(std::string& out, std::string_view text) {
  out += '"';
  // Each round copies a run and escapes the one character that ended it. An empty text still gets
  // its two quotes.
  for (bool ignored = true;;) {
    size_t run = unescaped_prefix_length(text, ignored);
    out.append(text.data(), run);
    if (run == text.size()) break;
    write_escaped(out, text[run]);
    text.remove_prefix(run + 1);
  }
  out += '"';
}

void write_real(std::string& out, double number) {
  // JSON has no notation for infinity or NaN.
  if (!std::isfinite(number)) {
    out += "null";
    return;
  }
  auto text = fmt::format("{}", number);
  if (auto e = text.find('e'); e != text.npos) {  // 1e+16 and 1e-07 become 1e16 and 1e-7
    bool negative = text[e + 1] == '-';
    out.append(text, 0, e + 1);
    if (negative) out += '-';
    // Starts after the sign of the exponent and drops its leading zeros.
    out.append(text, text.find_first_not_of('0', e + 2));
    return;
  }
  out += text;
  // Keeps the number recognizable as real: 5 is written as 5.0, which the reader doesn't take for
  // an integer.
  if (text.find('.') == text.npos) out += ".0";
}

static void write_float(std::string& out, float number) {
  if (!std::isfinite(number)) write_real(out, number);
  else write_real(out, std::strtod(fmt::format("{}", number).c_str(), nullptr));  // 0.1, not 0.10000000149
}

static void write_record(std::string& out, const Type& type, const void* value) {
  constexpr size_t usual_size = 1024;
  if (out.empty()) out.reserve(usual_size);  // avoids growing in many small steps
  out += '{';
  // Gains its comma only once a field has been written, so omitted fields leave no stray comma.
  // Field keys are appended as they are and must not need escaping.
  std::string_view before_key = "\"";
  for (const Field& field : type.fields) {
    const Type& field_type = field.type();
    const void* place = static_cast<const char*>(value) + field.offset;
    if (field_type.omitted_when_absent && !field_type.get(place)) continue;
    out.append(before_key).append(field.key).append("\":");
    before_key = ",\"";
    write_to(out, field_type, place);
  }
  out += '}';
}

static void write_map(std::string& out, const Type& type, const void* value) {
  // The callback captures nothing, so all it needs is passed through this pointer.
  struct Context {
    std::string& out;
    const Type& element;
    bool first;
  } context{out, type.element(), true};
  out += '{';
  type.each(value, &context, [](void* p, std::string_view key, const void* element) {
    auto& context = *static_cast<Context*>(p);
    if (!std::exchange(context.first, false)) context.out += ',';
    write_string(context.out, key);
    context.out += ':';
    write_to(context.out, context.element, element);
  });
  out += '}';
}

static void write_choice(std::string& out, const Type& type, const void* value) {
  size_t chosen = type.chosen(value);
  // An alternative without content is just its word, the others are an object with one key.
  // Reader::tagged() accepts both forms.
  if (!type.alternatives[chosen]) return write_string(out, type.words[chosen]);
  out += '{';
  write_string(out, type.words[chosen]);
  out += ':';
  write_to(out, type.alternatives[chosen](), type.content(value));
  out += '}';
}

void write_to(std::string& out, const Type& type, const void* value) {
  switch (type.kind) {
    case Kind::Boolean: out += *static_cast<const bool*>(value) ? "true" : "false"; return;
    case Kind::Integer: {
      auto append = [&](auto number) {
        fmt::format_int text(number);
        out.append(text.data(), text.size());
      };
      type.is_signed ? append(reflect::read_signed(type, value)) : append(reflect::read_unsigned(type, value));
      return;
    }
    case Kind::Real:
      type.size == 4 ? write_float(out, *static_cast<const float*>(value))
                     : write_real(out, *static_cast<const double*>(value));
      return;
    case Kind::Text: write_string(out, *static_cast<const std::string*>(value)); return;
    // The stored integer is used as an index without a check, so it must be one of the declared
    // values.
    case Kind::Word: write_string(out, type.json_words[reflect::read_unsigned(type, value)]); return;
    case Kind::DateTime: write_string(out, format_rfc3339(*static_cast<const ::DateTime*>(value))); return;
    case Kind::Date: write_string(out, format_date(*static_cast<const ::Date*>(value))); return;
    case Kind::Optional:
      // An absent value is null in lists, maps and at the top. write_record() leaves out fields
      // that are omitted when absent before they get here.
      if (const void* element = type.get(value)) write_to(out, type.element(), element);
      else out += "null";
      return;
    case Kind::List:
      out += '[';
      for (size_t i = 0, count = type.count(value); i < count; ++i) {
        if (i) out += ',';
        write_to(out, type.element(), type.at(value, i));
      }
      out += ']';
      return;
    case Kind::Map: write_map(out, type, value); return;
    case Kind::Record: write_record(out, type, value); return;
    case Kind::Choice: write_choice(out, type, value); return;
    case Kind::Custom: {
      // The writer gets the same string, so custom output continues where the surrounding JSON
      // stopped.
      Writer writer(out);
      type.write_json(value, writer);
      return;
    }
  }
}

void Raw::write_json(Writer& writer) const { writer.raw(text); }

}  // namespace json
