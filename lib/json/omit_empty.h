#pragma once
#include "lib/reflect/type.h"

// Converts the value for a field that is omitted from the JSON if the value is absent.
template <class T>
reflect::OmitEmpty<T> omit_empty(const std::optional<T>& value) {
  if (!value) return std::nullopt;
  return *value;
}
