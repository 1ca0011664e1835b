#pragma once
#include <cstdint>
#include <string_view>

// An estimate from above, in steps of about a nanosecond, of the parser's work that grows faster than the text. The
// parser can't be interrupted, and 50 KB of nested brackets keep it busy for seconds.
uint64_t parsing_steps(std::string_view markdown);
