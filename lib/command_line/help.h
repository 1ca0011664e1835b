#pragma once
#include <string_view>

// Prints the text and ends the process with status 0 if one of the arguments is -h or --help. Meant for programs that
// take no other arguments.
void exit_if_help_requested(int argc, const char* const* argv, std::string_view text);
