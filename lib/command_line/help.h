#pragma once
#include <string_view>

// For programs that ignore their arguments otherwise: -h and --help show the text and end the process with status 0.
void exit_if_help_requested(int argc, const char* const* argv, std::string_view text);
