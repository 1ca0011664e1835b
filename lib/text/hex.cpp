/*
 * Converts between bytes and hex digits, with the high half of each byte first.
 */
#include "lib/text/hex.h"

#include <charconv>

static std::string with_digits(std::string_view bytes, std::string_view digits) {
  std::string text;
  // Must be unsigned, or bytes from 0x80 would give negative indexes. For example, 0xa1 gives
  // digits 10 and 1, "a1".
  for (unsigned char byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

std::string to_hex(std::string_view bytes) { return with_digits(bytes, "0123456789abcdef"); }
std::string to_upper_hex(std::string_view bytes) { return with_digits(bytes, "0123456789ABCDEF"); }

std::optional<std::string> from_hex(std::string_view text) {
  if (text.size() % 2 != 0) return std::nullopt;
  std::string bytes(text.size() / 2, '\0');
  for (size_t i = 0; i < bytes.size(); ++i) {
    auto pair = text.substr(2 * i, 2);
    unsigned char byte = 0;
    // The position alone is enough: two hex digits can't exceed 255, and any other character stops
    // the reading before the end.
    if (std::from_chars(pair.begin(), pair.end(), byte, 16).ptr != pair.end()) return std::nullopt;
    bytes[i] = static_cast<char>(byte);
  }
  return bytes;
}
