#pragma once
#include <optional>
#include <string>

// The bare variable, without a word in the log.
std::optional<std::string> read_variable(const char* name);
