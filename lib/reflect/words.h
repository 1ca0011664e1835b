#pragma once
// Enumerations: an enum class and one list of words, in the same order, used by JSON, MySQL, command lines and logs alike.
//
//   enum class Visibility : uint8_t { Public, Hidden, Private };
//   constexpr auto words_of(Visibility) { return words("public", "hidden", "private"); }
//
// Two more functions may stand beside it: json_words_of, where JSON spells a word differently, and
// from_str_error(Visibility, std::string_view), where an unknown text has a message of its own.
#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "lib/result/result.h"

template <class... W>
constexpr auto words(W... w) {
  return std::array<std::string_view, sizeof...(W)>{w...};
}

template <class E>
concept Enumeration = std::is_enum_v<E> && requires(E value) { words_of(value); };

namespace reflect {

// "Hidden" for Visibility::Hidden, as the compiler spells it; "(Visibility)7" for a value without a name.
template <auto Value>
constexpr std::string_view spelled_value() {
  std::string_view text = __PRETTY_FUNCTION__;
  text = text.substr(text.find("Value = ") + 8);
  text = text.substr(0, text.find_first_of(";]"));
  if (text.front() == '(') return text;
  return text.substr(text.rfind(':') + 1);
}

template <class T>
constexpr std::string_view spelled_type() {
  std::string_view text = __PRETTY_FUNCTION__;
  text = text.substr(text.find("T = ") + 4);
  text = text.substr(0, text.find_first_of(";]<"));
  return text.substr(text.rfind(':') == text.npos ? 0 : text.rfind(':') + 1);
}

template <Enumeration E>
struct Words {
  static constexpr auto words = words_of(E{});
  static constexpr auto json_words = [] {
    if constexpr (requires { json_words_of(E{}); }) return json_words_of(E{});
    else return words_of(E{});
  }();
  static constexpr auto names = []<size_t... I>(std::index_sequence<I...>) {
    return std::array<std::string_view, sizeof...(I)>{spelled_value<static_cast<E>(I)>()...};
  }(std::make_index_sequence<words.size()>());
  static_assert(names.back().front() != '(', "more words than values");
  static_assert(spelled_value<static_cast<E>(words.size())>().front() == '(', "fewer words than values");
};

}  // namespace reflect

// The text of {:?}: in double quotes, with quotes, backslashes and control characters escaped.
std::string quoted_text(std::string_view text);

// An enumeration text that is none of its words.
struct EnumError {
  std::string message;
  std::string display() const { return message; }
};

template <Enumeration E>
constexpr std::string_view to_str(E value) {
  return reflect::Words<E>::words[static_cast<size_t>(value)];
}

// The name in the source, which some messages print.
template <Enumeration E>
constexpr std::string_view variant_name(E value) {
  return reflect::Words<E>::names[static_cast<size_t>(value)];
}

template <Enumeration E>
constexpr std::optional<E> find_str(std::string_view text) {
  const auto& words = reflect::Words<E>::words;
  for (size_t i = 0; i < words.size(); ++i)
    if (words[i] == text) return static_cast<E>(i);
  return std::nullopt;
}

template <Enumeration E>
Result<E, EnumError> from_str(std::string_view text) {
  if (auto value = find_str<E>(text)) return *value;
  if constexpr (requires { from_str_error(E{}, text); }) return fail(EnumError{from_str_error(E{}, text)});
  else return fail(EnumError{"invalid value: " + quoted_text(text)});
}

// Every value, in declaration order.
template <Enumeration E>
constexpr auto all_variants() {
  std::array<E, reflect::Words<E>::words.size()> values{};
  for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<E>(i);
  return values;
}

template <Enumeration E>
struct fmt::formatter<E> : fmt::formatter<std::string_view> {
  auto format(E value, auto& context) const { return fmt::formatter<std::string_view>::format(to_str(value), context); }
};
