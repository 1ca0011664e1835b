#pragma once
// Query strings and URL-encoded forms into plain structs. Each value is a text that its field's type reads; unknown
// keys are skipped, and a key given twice is refused unless its field is a list.
#include <string>
#include <string_view>

#include "lib/reflect/type.h"

namespace query_string {

struct ReadError {
  std::string message;
  std::string key = {};  // whose value can't be read
  std::string display() const { return message; }
};

Result<void, ReadError> read_into(std::string_view text, const reflect::Type& record, void* value);
// One text into one value: a number, a word, a token, an optional of these.
Result<void, ReadError> read_value(std::string_view text, const reflect::Type& type, void* value);

template <class T>
Result<T, ReadError> read(std::string_view text) {
  T value{};
  TRY(read_into(text, reflect::type_of<T>(), &value));
  return value;
}

}  // namespace query_string
