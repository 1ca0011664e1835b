#pragma once
#include <optional>
#include <string>

// Returns the variable if it is set and valid UTF-8. Logs nothing, unlike the functions in env.h.
std::optional<std::string> read_variable(const char* name);
