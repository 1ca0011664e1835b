#pragma once
#include "lib/log/log.h"

namespace logging {

// Changes the format of the log, for programs that need a different one. The function returns a whole line, including
// the line break.
using LineFormat = std::string (*)(std::string_view level_name, std::string_view message);
void set_line_format(LineFormat format);

}  // namespace logging
