#pragma once
#include <filesystem>

#include "lib/json/json.h"

// A TOML file as a plain struct, by the rules by which JSON becomes one.
Result<void> read_toml_file_into(const std::filesystem::path& path, const reflect::Type& type, void* value);

template <class T>
Result<T> read_toml_file_to_struct(const std::filesystem::path& path) {
  T value{};
  TRY(read_toml_file_into(path, reflect::type_of<T>(), &value));
  return value;
}
