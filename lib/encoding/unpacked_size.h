#pragma once
#include <cstdint>

// Returns the largest size to which untrusted compressed data may be unpacked, whether it is a request, a response or
// an archive. Ordinary content stays far below this limit. Without it, a few bytes could unpack to any size.
constexpr uint64_t largest_unpacked_size(uint64_t packed_size) {
  constexpr uint64_t always_allowed = 256 << 10, largest_ratio = 100;
  return always_allowed + largest_ratio * packed_size;
}
