#pragma once
// UTC times, and how to read and write them as text.
#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/reflect/type.h"

DateTime utc_now();
std::string format_rfc3339(DateTime time);  // 2024-05-01T12:00:00Z
std::string format_date(Date date);         // 2024-05-01
// Reads a date and time with an offset ("Z" or "+02:00"). Fractions of a second are cut off.
std::optional<DateTime> parse_rfc3339(std::string_view text);
std::optional<Date> parse_date(std::string_view text);
// Returns every day from start to end, including both.
std::vector<Date> generate_dates_inclusive(Date start, Date end);
