#pragma once
// Command lines, read by CLI11. Its header is slow to compile: a tool includes this in one source only.
#include <CLI/CLI.hpp>

#include "lib/reflect/words.h"
#include "lib/text/parse_number.h"

// As "--keep" does, and "-k" at the end of "-ck".
inline bool takes_next_argument(const CLI::App& app, const std::string& argument) {
  auto takes_value = [&](const std::string& name) {
    const CLI::Option* option = app.get_option_no_throw(name);
    return option && option->get_items_expected_max() > 0;
  };
  if (!argument.starts_with('-')) return false;
  if (argument.starts_with("--")) return takes_value(argument);
  for (size_t i = 1; i < argument.size(); ++i)
    if (takes_value({'-', argument[i]})) return i + 1 == argument.size();
  return false;
}

// CLI11 takes whatever follows for a value that is missing, even "--dry-run" or "--help". This throws as it would.
inline void refuse_missing_values(const CLI::App& app, int argc, const char* const* argv) {
  for (int i = 1; i < argc; ++i) {
    std::string argument = argv[i];
    bool is_left_empty = argument.starts_with("--") && argument.find('=') == argument.size() - 1;
    bool has_no_next = i + 1 == argc || argv[i + 1][0] == '-';
    if (is_left_empty || (has_no_next && takes_next_argument(app, argument)))
      throw CLI::ArgumentMismatch(argument + ": its value is missing");
  }
}

// Ends the process with status 0 after help or version, and with 2 when the command line is refused. A value that
// begins with "-" is written "--name=-value".
inline void parse_or_exit(CLI::App& app, int argc, const char* const* argv) {
  try {
    refuse_missing_values(app, argc, argv);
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
