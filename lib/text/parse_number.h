/*
 * Parses a whole text as one integer or bool and says why it failed. The type decides at compile
 * time which branch is used and which range applies.
 */
#pragma once
#include <charconv>
#include <concepts>
#include <string_view>

#include "lib/reflect/words.h"

enum class NumberError : uint8_t { Empty, InvalidDigit, TooLarge, TooSmall, NotABoolean };
// The texts are in the order of the enum's values.
constexpr auto words_of(NumberError) {
  return words("the value is empty", "the value contains characters other than digits", "the number is too large",
               "the number is too small", "the value is neither true nor false");
}

// Reads decimal digits after an optional sign ("-" only for signed types), or "true" or "false" for a bool. Anything
// else is an error.
template <std::integral T>
Result<T, NumberError> parse_number(std::string_view text) {
  if constexpr (std::same_as<T, bool>) {
    if (text == "true" || text == "false") return text == "true";
    return std::unexpected(NumberError::NotABoolean);
  } else {
    if (text.empty()) return std::unexpected(NumberError::Empty);
    // from_chars doesn't accept a plus, so it is removed. "+-5" would then pass as -5, so that
    // text is emptied instead, which gives InvalidDigit, as does a lone "+".
    if (text.starts_with('+')) text.remove_prefix(text.starts_with("+-") ? text.size() : 1);
    T number{};
    auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // "12a" stops early without an error, so the position has to be checked. A number out of range
    // is still read to its end: for uint8_t, "300" goes on to TooLarge, but "300x" ends here.
    if (stop != text.data() + text.size() || error == std::errc::invalid_argument)
      return std::unexpected(NumberError::InvalidDigit);
    if (error == std::errc()) return number;
    return std::unexpected(text.starts_with('-') ? NumberError::TooSmall : NumberError::TooLarge);
  }
}
