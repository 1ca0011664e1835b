#include "lib/text/hex.h"

static std::string with_digits(std::string_view bytes, std::string_view digits) {
  std::string text;
  for (unsigned char byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

std::string to_hex(std::string_view bytes) { return with_digits(bytes, "0123456789abcdef"); }
std::string to_upper_hex(std::string_view bytes) { return with_digits(bytes, "0123456789ABCDEF"); }
