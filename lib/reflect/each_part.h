#pragma once
#include "lib/reflect/type.h"

namespace reflect {

// Calls visit(type, part) for each list in a value, and for each simple value that it contains. A map is visited as a
// whole.
template <class Visit>
void each_part(const Type& type, const void* value, const Visit& visit) {
  if (type.kind == Kind::Optional) {
    if (auto* element = type.get(value)) each_part(type.element(), element, visit);
  } else if (type.kind == Kind::Choice) {
    if (auto alternative = type.alternatives[type.chosen(value)]) each_part(alternative(), type.content(value), visit);
  } else if (type.kind == Kind::Record) {
    for (const Field& field : type.fields)
      each_part(field.type(), static_cast<const char*>(value) + field.offset, visit);
  } else {
    visit(type, value);
    if (type.kind != Kind::List) return;
    for (size_t i = 0, count = type.count(value); i < count; ++i) each_part(type.element(), type.at(value, i), visit);
  }
}

}  // namespace reflect
