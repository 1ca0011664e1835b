#include "lib/multi_benchmarking_timer/multi_benchmarking_timer.h"

#include "lib/text/text.h"

static std::string header_name(std::string_view section) {
  std::string name = "x-timing-";
  bool in_white_space = false;
  for (char c : to_ascii_lower(trim(section))) {
    bool is_white_space = std::string_view(" \t\r\n").contains(c);
    if (is_white_space && !in_white_space) name += '-';
    if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-') name += c;
    in_white_space = is_white_space;
  }
  return name;
}

std::vector<http::Header> MultiBenchmarkingTimer::section_timings_as_headers() const {
  std::vector<http::Header> headers;
  for (const auto& [name, duration] : sections_) {
    auto milliseconds = std::chrono::duration<double, std::milli>(duration).count();
    headers.push_back({header_name(name), fmt::format("{:.3f}ms", milliseconds)});
  }
  return headers;
}
