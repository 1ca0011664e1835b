#pragma once
#include "lib/time/time.h"

// Returns a text such as "2024-05-01 12:00:00 UTC".
inline std::string format_utc(DateTime time) {
  auto text = format_rfc3339(time);
  return text.replace(text.find('T'), 1, " ").replace(text.size() - 1, 1, " UTC");
}
