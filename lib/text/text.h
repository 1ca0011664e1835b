#pragma once
// Small functions for UTF-8 text.
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

std::string_view trim(std::string_view text);  // removes Unicode white space at both ends
size_t find_space(std::string_view text);      // position of the first Unicode white space, or the text's size
std::string to_ascii_lower(std::string_view text);
std::string to_lower(std::string_view text);  // for all of Unicode

std::string truncate_str(std::string_view text, size_t characters);
std::string_view truncate_bytes(std::string_view text, size_t bytes);  // never cuts a character in half

// Returns the text for an error message to the client that sent it: in full, or its first 2,000 bytes and "…".
std::string repeated_text(std::string_view text);

// Returns the trimmed text, or nullopt if nothing is left.
std::optional<std::string> trim_or_empty(const std::optional<std::string>& text);

// Returns the trimmed entries of a comma-separated list, without empty ones.
std::vector<std::string_view> comma_separated(std::string_view text);

// Reads decimal digits, with at most one plus sign before them.
Result<uint64_t> try_str_to_num(std::string_view text);
