#pragma once
#include <cstdint>
#include <string_view>

// Returns an upper estimate of that part of the parser's work that grows faster than the text, in steps of about a
// nanosecond. Check this before parsing, because the parser can't be interrupted, and 50 KB of nested brackets keep it
// busy for seconds.
uint64_t parsing_steps(std::string_view markdown);
