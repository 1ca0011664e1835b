#include "lib/time/time.h"

#include <charconv>

DateTime utc_now() { return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()); }

std::string format_date(Date date) {
  return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

std::string format_rfc3339(DateTime time) {
  auto day = std::chrono::floor<std::chrono::days>(time);
  std::chrono::hh_mm_ss clock(time - day);
  return fmt::format("{}T{:02}:{:02}:{:02}Z", format_date(Date(day)), clock.hours().count(), clock.minutes().count(),
                     clock.seconds().count());
}

// Reads the number in text[from, from + length). Returns nullopt unless it consists only of digits.
static std::optional<int> digits(std::string_view text, size_t from, size_t length) {
  if (from + length > text.size()) return std::nullopt;
  int number = 0;
  auto [end, error] = std::from_chars(text.data() + from, text.data() + from + length, number);
  if (error != std::errc() || end != text.data() + from + length || text[from] == '-') return std::nullopt;
  return number;
}

std::optional<Date> parse_date(std::string_view text) {
  auto year = digits(text, 0, 4), month = digits(text, 5, 2), day = digits(text, 8, 2);
  if (text.size() != 10 || text[4] != '-' || text[7] != '-' || !year || !month || !day) return std::nullopt;
  Date date{std::chrono::year(*year), std::chrono::month(*month), std::chrono::day(*day)};
  return date.ok() ? std::optional(date) : std::nullopt;
}

// Reads "Z" or "+02:00".
static std::optional<std::chrono::minutes> parse_offset(std::string_view text) {
  if (text == "Z" || text == "z") return std::chrono::minutes(0);
  auto hours = digits(text, 1, 2), minutes = digits(text, 4, 2);
  if (text.size() != 6 || (text[0] != '+' && text[0] != '-') || text[3] != ':' || !hours || !minutes)
    return std::nullopt;
  auto offset = std::chrono::hours(*hours) + std::chrono::minutes(*minutes);
  return text[0] == '-' ? -offset : offset;
}

std::optional<DateTime> parse_rfc3339(std::string_view text) {
  if (text.size() < 20) return std::nullopt;
  auto date = parse_date(text.substr(0, 10));
  auto hour = digits(text, 11, 2), minute = digits(text, 14, 2), second = digits(text, 17, 2);
  if (!date || !hour || !minute || !second || text[13] != ':' || text[16] != ':') return std::nullopt;
  if (*hour > 23 || *minute > 59 || *second > 60) return std::nullopt;
  size_t end = 19;
  if (text[end] == '.')
    for (++end; end < text.size() && text[end] >= '0' && text[end] <= '9';) ++end;
  auto offset = parse_offset(text.substr(end));
  if (!offset) return std::nullopt;
  return std::chrono::sys_days(*date) + std::chrono::hours(*hour) + std::chrono::minutes(*minute) +
         std::chrono::seconds(*second) - *offset;
}

std::vector<Date> generate_dates_inclusive(Date start, Date end) {
  std::vector<Date> dates;
  for (std::chrono::sys_days day = start; day <= std::chrono::sys_days(end); day += std::chrono::days(1))
    dates.push_back(day);
  return dates;
}
