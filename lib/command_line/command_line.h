#pragma once
// Helpers for reading command lines with CLI11. Its header is slow to compile, so each tool should include this one in
// a single source.
#include <CLI/CLI.hpp>

#include "lib/reflect/words.h"
#include "lib/text/parse_number.h"

// Returns true if the option's value is the next argument, as in "--name ann" or "-dn ann".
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

// Throws the exception that CLI11 throws for a missing value. CLI11 itself would take the next argument as the value,
// even "--dry-run" or "--help".
inline void refuse_missing_values(const CLI::App& app, int argc, const char* const* argv) {
  for (int i = 1; i < argc; ++i) {
    std::string argument = argv[i];
    bool is_left_empty = argument.starts_with("--") && argument.find('=') == argument.size() - 1;
    bool has_no_next = i + 1 == argc || argv[i + 1][0] == '-';
    if (is_left_empty || (has_no_next && takes_next_argument(app, argument)))
      throw CLI::ArgumentMismatch(argument + ": its value is missing");
  }
}

// Reads the command line. Ends the process with status 0 after printing the help or the version, and with status 2 if
// the command line is invalid. A value that begins with "-" has to be written as "--name=-value".
inline void parse_or_exit(CLI::App& app, int argc, const char* const* argv) {
  try {
    refuse_missing_values(app, argc, argv);
    app.parse(argc, argv);
  } catch (const CLI::ParseError& error) { std::exit(app.exit(error) == 0 ? 0 : 2); }
}

// Adds an option whose value must be one of the enumeration's words.
template <Enumeration E>
CLI::Option* add_word_option(CLI::App& app, const std::string& name, E& value, const std::string& help) {
  constexpr auto& words = reflect::Words<E>::words;
  auto take = [&value](const std::string& word) { value = *find_str<E>(word); };
  return app.add_option_function<std::string>(name, take, help)
      ->check(CLI::IsMember(std::vector<std::string>(words.begin(), words.end())));
}

// Adds an option for a decimal number. CLI11's own options read "010" as 8, and "-1" as the largest unsigned number.
template <std::integral T>
CLI::Option* add_number_option(CLI::App& app, const std::string& name, T& value, const std::string& help) {
  auto take = [&value, name](const std::string& text) {
    auto number = parse_number<T>(text);
    if (!number) throw CLI::ValidationError(name, std::string(to_str(number.error())));
    value = *number;
  };
  return app.add_option_function<std::string>(name, take, help);
}
