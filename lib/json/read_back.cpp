/*
 * Reads a value, writes it again and requires that the original text has every field of the new
 * one.
 */
#include "lib/json/read_back.h"

#include <boost/json.hpp>

namespace json {

// Lists must agree in length and order. Extra fields in `written` are ignored, and scalars aren't
// compared.
static bool has_all_of(const boost::json::value& written, const boost::json::value& expected) {
  if (auto* list = expected.if_array())
    return written.is_array() && std::ranges::equal(written.get_array(), *list, has_all_of);
  if (auto* record = expected.if_object())
    return written.is_object() && std::ranges::all_of(*record, [&](const auto& field) {
             auto* same = written.get_object().if_contains(field.key());
             return same && has_all_of(*same, field.value());
           });
  return true;
}

bool read_back_into(std::string_view text, const reflect::Type& type, void* value) {
  if (!read_into(text, type, value)) return false;
  std::string expected;
  write_to(expected, type, value);
  // Identical texts need no parsing.
  if (text == expected) return true;
  boost::system::error_code error;
  return has_all_of(boost::json::parse(text, error), boost::json::parse(expected));
}

}  // namespace json
