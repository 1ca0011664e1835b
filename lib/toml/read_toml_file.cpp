#include "lib/toml/read_toml_file.h"

#include <toml++/toml.h>

#include <sstream>

#include "lib/files/filesys/filesys.h"

static Result<std::string> toml_to_json(std::string_view text) {
  try {
    std::ostringstream json;
    json << toml::json_formatter(toml::parse(text));
    return std::move(json).str();
  } catch (const toml::parse_error& error) {
    return fail(fmt::format("{} at line {}", error.description(), error.source().begin.line));
  }
}

static Result<void> read_toml(const std::filesystem::path& path, const reflect::Type& type, void* value) {
  auto json = TRY(toml_to_json(TRY(filesys::file_read_bytes(path))));
  auto read = json::read_into(json, type, value);
  if (!read) return fail(read.error().message);  // without the position, which is one in the JSON
  return {};
}

Result<void> read_toml_file_into(const std::filesystem::path& path, const reflect::Type& type, void* value) {
  auto read = read_toml(path, type, value);
  if (!read) return fail("can't read " + path.string(), std::move(read).error());
  return {};
}
