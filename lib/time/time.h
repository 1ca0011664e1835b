#pragma once
// UTC times and their texts.
#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/reflect/type.h"

DateTime utc_now();
std::string format_rfc3339(DateTime time);  // 2024-05-01T12:00:00Z
std::string format_date(Date date);         // 2024-05-01
// A date and time with an offset ("Z", "+02:00"), fractions cut off.
std::optional<DateTime> parse_rfc3339(std::string_view text);
std::optional<Date> parse_date(std::string_view text);
// Every day from start to end, both included.
std::vector<Date> generate_dates_inclusive(Date start, Date end);
