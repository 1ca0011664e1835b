#pragma once
#include <cstdint>

// The most that packed bytes from strangers may unpack to, whatever they are: bodies, answers, archives. Honest content
// stays far below it, while a few bytes could otherwise become any number.
constexpr uint64_t largest_unpacked_size(uint64_t packed_size) {
  constexpr uint64_t always_allowed = 256 << 10, largest_ratio = 100;
  return always_allowed + largest_ratio * packed_size;
}
