#pragma once
#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace json {

// How many of the first characters stand in a JSON string as they are: all before a quote, a backslash or a control
// character. Eight are looked at at once. `is_ascii` becomes false when one of them isn't.
inline size_t unescaped_prefix_length(std::string_view text, bool& is_ascii) {
  constexpr uint64_t ones = 0x0101010101010101, high_bits = ones * 0x80;
  // The lowest high bit that is set marks the first byte below the limit; those above it may be wrong.
  auto below = [](uint64_t bytes, uint64_t limit) { return (bytes - ones * limit) & ~bytes & high_bits; };
  uint64_t seen = 0;  // all their bits
  size_t i = 0;
  if constexpr (std::endian::native == std::endian::little)
    for (; i + 8 <= text.size(); i += 8) {
      uint64_t bytes;
      std::memcpy(&bytes, text.data() + i, 8);
      uint64_t stops = below(bytes, 0x20) | below(bytes ^ ones * '"', 1) | below(bytes ^ ones * '\\', 1);
      if (stops) {
        seen |= bytes & (stops - 1) & ~stops;
        is_ascii &= !(seen & high_bits);
        return i + std::countr_zero(stops) / 8;
      }
      seen |= bytes;
    }
  for (; i < text.size(); ++i) {
    auto c = static_cast<unsigned char>(text[i]);
    if (c < 0x20 || c == '"' || c == '\\') break;
    seen |= c;
  }
  is_ascii &= !(seen & high_bits);
  return i;
}

}  // namespace json
