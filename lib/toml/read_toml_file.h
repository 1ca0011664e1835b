#pragma once
#include <filesystem>

#include "lib/json/json.h"

// Reads a TOML file into a plain struct, by the same rules as JSON.
Result<void> read_toml_file_into(const std::filesystem::path& path, const reflect::Type& type, void* value);

template <class T>
Result<T> read_toml_file_to_struct(const std::filesystem::path& path) {
  T value{};
  TRY(read_toml_file_into(path, reflect::type_of<T>(), &value));
  return value;
}
