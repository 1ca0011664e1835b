#pragma once
// Tokens are the public ids of entities. They consist of a prefix for the kind of entity and random characters. Each
// kind of token is a separate type. A token can contain any text, because it isn't checked when it is read.
#include <string>
#include <string_view>

#include "lib/reflect/words.h"

namespace reflect {
template <size_t N>
struct FixedString {
  char text[N]{};
  constexpr FixedString(const char (&from)[N]) { std::copy_n(from, N, text); }
  constexpr operator std::string_view() const { return {text, N - 1}; }
};
}  // namespace reflect

enum class TokenAlphabet : uint8_t { Lower, Upper, Mixed };

// Returns the prefix, followed by `random` characters of the alphabet. These are drawn again if they contain an
// offensive word.
std::string draw_token(std::string_view prefix, size_t random, TokenAlphabet alphabet);
// Returns true if the random characters contain no offensive word.
bool entropy_is_safe(std::string_view candidate);

template <reflect::FixedString Name, reflect::FixedString Prefix, size_t Random, TokenAlphabet A = TokenAlphabet::Lower>
struct Token {
  std::string text;

  Token() = default;
  explicit Token(std::string from) : text(std::move(from)) {}
  static Token new_from_str(std::string_view from) { return Token(std::string(from)); }
  static Token generate()
    requires(Random > 0)
  {
    return Token(draw_token(Prefix, Random, A));
  }

  static constexpr std::string_view type_name() { return Name; }
  static constexpr std::string_view prefix() { return Prefix; }
  auto operator<=>(const Token&) const = default;
};

template <class T>
concept AnyToken = requires(const T& token) {
  { T::type_name() } -> std::same_as<std::string_view>;
  { T::prefix() } -> std::same_as<std::string_view>;
  { token.text } -> std::convertible_to<std::string>;
};

template <AnyToken T>
struct fmt::formatter<T> : fmt::formatter<std::string_view> {
  auto format(const T& token, auto& context) const {
    return fmt::formatter<std::string_view>::format(token.text, context);
  }
};
