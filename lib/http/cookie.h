#pragma once
// Cookies as a browser sends them and as an answer sets them.
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/headers.h"
#include "lib/reflect/type.h"

namespace http {

// The values of all cookies of that name, as sent. Browsers send one for each domain that fits, the oldest first.
std::vector<std::string_view> find_cookies(const Headers& headers, std::string_view name);
// The first of them.
std::optional<std::string_view> find_cookie(const Headers& headers, std::string_view name);

struct Cookie {
  std::string name, value;
  bool http_only = false, secure = false;
  std::string same_site = {}, path = {}, domain = {};  // left out when empty
  std::optional<std::chrono::seconds> max_age = {};
  std::optional<DateTime> expires = {};

  void make_permanent();  // for twenty years
  void make_removal();    // the browser forgets the cookie that has this name, path and domain

  std::string to_set_cookie() const;  // the value of a Set-Cookie header
};

}  // namespace http
