#pragma once
#include "lib/reflect/type.h"

// For a field that JSON leaves out when the value is absent.
template <class T>
reflect::OmitEmpty<T> omit_empty(const std::optional<T>& value) {
  if (!value) return std::nullopt;
  return *value;
}
