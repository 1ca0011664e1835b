#include "lib/http/cookie.h"

#include <fmt/chrono.h>

#include "lib/time/time.h"

using std::chrono::days;

namespace http {

std::vector<std::string_view> find_cookies(const Headers& headers, std::string_view name) {
  std::vector<std::string_view> values;
  for (auto line : headers.all("Cookie")) {
    while (!line.empty()) {
      auto end = std::min(line.find(';'), line.size());
      auto pair = line.substr(0, end);
      line.remove_prefix(std::min(end + 1, line.size()));
      auto equals = pair.find('=');
      if (equals != pair.npos && trim_blanks(pair.substr(0, equals)) == name)
        values.push_back(trim_blanks(pair.substr(equals + 1)));
    }
  }
  return values;
}

std::optional<std::string_view> find_cookie(const Headers& headers, std::string_view name) {
  auto values = find_cookies(headers, name);
  return values.empty() ? std::nullopt : std::optional(values.front());
}

void Cookie::make_permanent() {
  max_age = days(20 * 365);
  expires = utc_now() + days(20 * 365);
}

void Cookie::make_removal() {
  value.clear();
  max_age = std::chrono::seconds(0);
  expires = utc_now() - days(365);
}

std::string Cookie::to_set_cookie() const {
  std::string text = name + "=" + value;
  if (http_only) text += "; HttpOnly";
  if (!same_site.empty()) text += "; SameSite=" + same_site;
  if (secure) text += "; Secure";
  if (!path.empty()) text += "; Path=" + path;
  if (!domain.empty()) text += "; Domain=" + domain;
  if (max_age) text += fmt::format("; Max-Age={}", max_age->count());
  if (expires)
    text += fmt::format("; Expires={:%a, %d %b %Y %H:%M:%S GMT}", fmt::gmtime(expires->time_since_epoch().count()));
  return text;
}

}  // namespace http
