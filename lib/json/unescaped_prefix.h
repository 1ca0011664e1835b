#pragma once
#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace json {

// Returns how many bytes at the start of the text need no escape in a JSON string: those before the first quote,
// backslash or control character. Checks eight bytes at a time. Sets `is_ascii` to false if one of them is not ASCII.
inline size_t unescaped_prefix_length(std::string_view text, bool& is_ascii) {
  constexpr uint64_t ones = 0x0101010101010101, high_bits = ones * 0x80;
  // The lowest bit that is set marks the first byte below the limit. Higher bits may be wrong.
  auto below = [](uint64_t bytes, uint64_t limit) { return (bytes - ones * limit) & ~bytes & high_bits; };
  uint64_t seen = 0;  // the bits of all these bytes, combined with OR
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
