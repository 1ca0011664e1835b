#pragma once
// Command lines, read by CLI11. Its header is slow to compile: a tool includes this in one source only.
#include <CLI/CLI.hpp>

#include "lib/reflect/words.h"
#include "lib/text/parse_number.h"

// Ends the process with status 0 after help or version, and with 2 when the command line is refused.
inline void parse_or_exit(CLI::App& app, int argc, const char* const* argv) {
  try {
    app.parse(argc, argv);
  } catch (const CLI::ParseError& error) { std::exit(app.exit(error) == 0 ? 0 : 2); }
}

// One of the enumeration's words, exactly.
template <Enumeration E>
CLI::Option* add_word_option(CLI::App& app, const std::string& name, E& value, const std::string& help) {
  constexpr auto& words = reflect::Words<E>::words;
  auto take = [&value](const std::string& word) { value = *find_str<E>(word); };
  return app.add_option_function<std::string>(name, take, help)
      ->check(CLI::IsMember(std::vector<std::string>(words.begin(), words.end())));
}

// Always decimal. CLI11 itself reads "010" as eight, and "-1" as the largest number.
template <std::integral T>
CLI::Option* add_number_option(CLI::App& app, const std::string& name, T& value, const std::string& help) {
  auto take = [&value, name](const std::string& text) {
    auto number = parse_number<T>(text);
    if (!number) throw CLI::ValidationError(name, std::string(to_str(number.error())));
    value = *number;
  };
  return app.add_option_function<std::string>(name, take, help);
}
