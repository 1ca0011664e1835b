#pragma once
#include <string>

struct CliArgs {
  std::string directory;
  size_t keep = 100;
  bool confirm = false;  // without it nothing is removed
};

// Ends the process when help is asked for or the command line is wrong.
CliArgs parse_cli_args(int argc, char** argv);
