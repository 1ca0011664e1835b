#pragma once
// Small things done to UTF-8 text.
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/result/result.h"

std::string_view trim(std::string_view text);  // without Unicode white space at both ends
size_t find_space(std::string_view text);      // where the first Unicode white space begins, or the text's end
std::string to_ascii_lower(std::string_view text);
std::string to_lower(std::string_view text);  // all of Unicode

std::string truncate_str(std::string_view text, size_t characters);
std::string_view truncate_bytes(std::string_view text, size_t bytes);  // never inside a character

// What a refusal repeats of a text that somebody has sent: all of it, or its beginning and "…".
std::string repeated_text(std::string_view text);

// The trimmed text; none when nothing is left.
std::optional<std::string> trim_or_empty(const std::optional<std::string>& text);

// The entries of a list with commas, trimmed; empty ones are left out.
std::vector<std::string_view> comma_separated(std::string_view text);

// Decimal digits, with one plus sign before them at most.
Result<uint64_t> try_str_to_num(std::string_view text);
