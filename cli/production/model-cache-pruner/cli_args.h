#pragma once
#include <string>

struct CliArgs {
  std::string directory;
  size_t keep = 100;
  bool confirm = false;  // otherwise, nothing is removed
};

// Exits if help is requested or the command line is invalid.
CliArgs parse_cli_args(int argc, char** argv);
