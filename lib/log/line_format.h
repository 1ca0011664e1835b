#pragma once
#include "lib/log/log.h"

namespace logging {

// For a program whose log looks otherwise: makes the whole line, with its end.
using LineFormat = std::string (*)(std::string_view level_name, std::string_view message);
void set_line_format(LineFormat format);

}  // namespace logging
