/*
 * Compares the text with eight exact spellings. Anything else, such as "Prod" or an empty text, is
 * an error instead of a default.
 */
#include "lib/bootstrap/server_environment.h"

template <>
Result<ServerEnvironment, EnumError> from_str<ServerEnvironment>(std::string_view text) {
  for (auto word : {"dev", "DEV", "development", "DEVELOPMENT"})
    if (text == word) return ServerEnvironment::Development;
  for (auto word : {"prod", "PROD", "production", "PRODUCTION"})
    if (text == word) return ServerEnvironment::Production;
  return fail(EnumError{"invalid server environment"});
}
