#pragma once
#include "lib/reflect/words.h"

enum class Action : uint8_t { DeleteAllAnonymousUserImages, DeleteUserFiles, MigrateMediaFilesEnumValues };
constexpr auto words_of(Action) {
  return words("delete-all-anonymous-user-images", "delete-user-files", "migrate-media-files-enum-values");
}

struct Args {
  Action action;
  std::optional<std::string> username;  // trimmed
};

// Exits if help is requested or the command line is invalid.
Args parse_cli_args(int argc, char** argv);
