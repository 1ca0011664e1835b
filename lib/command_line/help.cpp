/*
 * Compares each argument, the program's own name included, with the two spellings and exits at the
 * first match.
 */
#include "lib/command_line/help.h"

void exit_if_help_requested(int argc, const char* const* argv, std::string_view text) {
  for (std::string_view argument : std::span(argv, argc)) {
    if (argument != "-h" && argument != "--help") continue;
    fmt::print("{}\n", text);
    std::exit(0);
  }
}
