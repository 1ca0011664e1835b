#pragma once
#include "lib/reflect/words.h"

enum class ServerEnvironment : uint8_t { Development, Production };
constexpr auto words_of(ServerEnvironment) { return words("development", "production"); }

// Accepts "dev", "development", "prod" and "production", all in lower case or all in upper case.
template <>
Result<ServerEnvironment, EnumError> from_str<ServerEnvironment>(std::string_view text);
