#pragma once
// An enumeration is an enum class with a list of words in the same order. JSON, MySQL, command lines and logs all use
// these words.
//
//   enum class Visibility : uint8_t { Public, Hidden, Private };
//   constexpr auto words_of(Visibility) { return words("public", "hidden", "private"); }
//
// These functions are optional:
//   json_words_of(E)                         returns the words for JSON, if they differ
//   older_json_words_of(E)                   returns older words that JSON readers still accept
//   names_of(E)                              returns the names for debug(), if they differ from those in the source
//   from_str_error(E, std::string_view)      returns the message for an unknown text
//   column_error(E, std::string_view)        returns the message for an unknown text in a database column
#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <fmt/format.h>

#include "lib/result/result.h"

template <class... W>
constexpr auto words(W... w) {
  return std::array<std::string_view, sizeof...(W)>{w...};
}

// Joins several lists.
template <size_t... N>
constexpr auto joined(const std::array<std::string_view, N>&... lists) {
  std::array<std::string_view, (N + ...)> all{};
  auto end = all.begin();
  ((end = std::copy(lists.begin(), lists.end(), end)), ...);
  return all;
}

template <class E>
concept Enumeration = std::is_enum_v<E> && requires(E value) { words_of(value); };

namespace reflect {

struct OlderWord {
  std::string_view word;
  size_t value;
  template <class E>
  constexpr OlderWord(std::string_view word, E value) : word(word), value(static_cast<size_t>(value)) {}
};

// Returns false if the enumeration has no such value. The compiler spells a value "Visibility::Hidden", or
// "(Visibility)7" if it has no name.
template <auto Value>
constexpr bool has_name() {
  std::string_view text = __PRETTY_FUNCTION__;
  text = text.substr(text.find("Value = ") + 8);
  text = text.substr(0, text.find_first_of(";]"));
  return text[text.find_last_of(":)")] == ':';
}

// Returns a text with the names of all values. It is taken apart at run time, because a function per name would take
// the compiler far longer.
template <auto... Values>
constexpr std::string_view spelled_values() {
  return __PRETTY_FUNCTION__;
}
std::vector<std::string_view> split_names(std::string_view spelled_values, size_t count);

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
  static constexpr auto older_json_words = [] {
    if constexpr (requires { older_json_words_of(E{}); }) return older_json_words_of(E{});
    else return std::array<OlderWord, 0>{};
  }();
};

template <Enumeration E>
std::span<const std::string_view> names() {
  if constexpr (requires { names_of(E{}); }) {
    static constexpr auto names = names_of(E{});
    return names;
  } else {
    constexpr size_t count = Words<E>::words.size();
    static_assert(has_name<static_cast<E>(count - 1)>(), "more words than values");
    static_assert(!has_name<static_cast<E>(count)>(), "fewer words than values");
    static const auto names = []<size_t... I>(std::index_sequence<I...>) {
      return split_names(spelled_values<static_cast<E>(I)...>(), count);
    }(std::make_index_sequence<count>());
    return names;
  }
}

}  // namespace reflect

// Returns the text in double quotes, with quotes, backslashes and control characters escaped, like debug(). It is cut
// off at the length of a log line, so that even a very long text costs little.
std::string quoted_text(std::string_view text);
// Use this for text that is stored elsewhere than in the log.
std::string quoted_in_full(std::string_view text);

// The error for a text that is none of the enumeration's words.
struct EnumError {
  std::string message;
  std::string display() const { return message; }
};

template <Enumeration E>
constexpr std::string_view to_str(E value) {
  return reflect::Words<E>::words[static_cast<size_t>(value)];
}

// Returns the value's name in the source, which some messages contain.
template <Enumeration E>
std::string_view variant_name(E value) {
  return reflect::names<E>()[static_cast<size_t>(value)];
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

template <Enumeration E>
std::string invalid_value_for(E, std::string_view text) {
  return fmt::format("invalid value {} for enum {}", quoted_text(text), reflect::spelled_type<E>());
}

// Returns the value of another enumeration that has the same word.
template <Enumeration To, Enumeration From>
constexpr std::optional<To> same_word(From value) {
  return find_str<To>(to_str(value));
}

// Returns all values in the order of their declaration.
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
