#pragma once
#include "lib/json/json.h"

namespace json {

// Reads a text that write() wrote, perhaps in another version of the program. Returns false if the text is invalid, or
// if it lacks a field that this version writes. Without this check, a missing optional field would be read as absent.
bool read_back_into(std::string_view text, const reflect::Type& type, void* value);

template <class T>
std::optional<T> read_back(std::string_view text) {
  T value{};
  if (!read_back_into(text, reflect::type_of<T>(), &value)) return std::nullopt;
  return value;
}

}  // namespace json
