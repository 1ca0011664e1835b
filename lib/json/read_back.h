#pragma once
#include "lib/json/json.h"

namespace json {

// Reads what write() has made, perhaps in another version of the program. False where it lacks a field that write()
// gives it here: an optional one would read as absent.
bool read_back_into(std::string_view text, const reflect::Type& type, void* value);

template <class T>
std::optional<T> read_back(std::string_view text) {
  T value{};
  if (!read_back_into(text, reflect::type_of<T>(), &value)) return std::nullopt;
  return value;
}

}  // namespace json
