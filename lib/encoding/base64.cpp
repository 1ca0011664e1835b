/*
 * Converts bytes to base64 and back, six bits per character. The URL-safe functions do the work,
 * and the standard ones swap the two differing characters and add or demand padding.
 */
#include "lib/encoding/base64.h"

static constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

// Maps each character code to its six bits, or to -1 outside the alphabet.
static constexpr auto values = [] {
  std::array<int8_t, 256> values;
  values.fill(-1);
  for (size_t i = 0; i < alphabet.size(); ++i) values[static_cast<unsigned char>(alphabet[i])] = static_cast<int8_t>(i);
  return values;
}();

std::string base64url_encode(std::string_view bytes) {
  std::string text;
  text.reserve((bytes.size() * 4 + 2) / 3);
  uint32_t bits = 0;
  int count = 0;
  for (unsigned char byte : bytes) {
    bits = bits << 8 | byte;
    // `count` is how many low bits of `bits` are still unwritten. For "f" (01100110), this writes
    // 011001 as "Z" and leaves 10, which is filled up below to 100000, "g".
    for (count += 8; count >= 6; count -= 6) text += alphabet[bits >> (count - 6) & 63];
  }
  if (count) text += alphabet[bits << (6 - count) & 63];
  return text;
}

std::string base64_encode(std::string_view bytes) {
  auto text = base64url_encode(bytes);
  std::ranges::replace(text, '-', '+');
  std::ranges::replace(text, '_', '/');
  // The unsigned negation wraps, which gives the distance to the next multiple of 4: 2 for a size
  // of 2, 1 for 3 and 0 for 4.
  return text.append(-text.size() % 4, '=');
}

static bool drop_padding(std::string_view& text) {
  auto full_size = text.size();
  while (text.ends_with('=')) text.remove_suffix(1);
  auto padding = full_size - text.size();
  return padding == 0 || (full_size % 4 == 0 && padding <= 2);
}

std::optional<std::string> base64url_decode(std::string_view text) {
  // A single leftover character holds six bits, too few for a byte.
  if (!drop_padding(text) || text.size() % 4 == 1) return std::nullopt;
  std::string bytes;
  bytes.reserve(text.size() * 3 / 4);
  uint32_t bits = 0;
  int count = 0;
  for (unsigned char c : text) {
    if (values[c] < 0) return std::nullopt;
    bits = bits << 6 | static_cast<uint32_t>(values[c]);
    count += 6;
    if (count < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return bytes;
}

std::optional<std::string> base64_decode(std::string_view text) {
  // This must come before the replacement, after which both alphabets look the same.
  if (text.size() % 4 != 0 || text.find_first_of("-_") != text.npos) return std::nullopt;
  std::string url_safe(text);
  std::ranges::replace(url_safe, '+', '-');
  std::ranges::replace(url_safe, '/', '_');
  return base64url_decode(url_safe);
}
