#pragma once
// Reads query strings and URL-encoded forms into plain structs. The type of each field determines how its value is
// read. Unknown keys are skipped, and a duplicate key is an error unless its field is a list.
#include <string>
#include <string_view>

#include "lib/reflect/type.h"

namespace query_string {

struct ReadError {
  std::string message;
  std::string key = {};  // the key whose value is invalid
  std::string display() const { return message; }
};

Result<void, ReadError> read_into(std::string_view text, const reflect::Type& record, void* value);
// Reads a single value: a number, a word, a token, or an optional of these.
Result<void, ReadError> read_value(std::string_view text, const reflect::Type& type, void* value);

template <class T>
Result<T, ReadError> read(std::string_view text) {
  T value{};
  TRY(read_into(text, reflect::type_of<T>(), &value));
  return value;
}

}  // namespace query_string
