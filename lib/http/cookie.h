#pragma once
// Reads the cookies of a request, and writes those of a response.
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/headers.h"
#include "lib/reflect/type.h"

namespace http {

// Returns the values of all cookies with this name, as they were sent. Browsers send one for each domain that matches,
// oldest first.
std::vector<std::string_view> find_cookies(const Headers& headers, std::string_view name);
// Returns the first of these values.
std::optional<std::string_view> find_cookie(const Headers& headers, std::string_view name);

struct Cookie {
  std::string name, value;
  bool http_only = false, secure = false;
  std::string same_site = {}, path = {}, domain = {};  // omitted if empty
  std::optional<std::chrono::seconds> max_age = {};
  std::optional<DateTime> expires = {};

  void make_permanent();  // lasts for twenty years
  void make_removal();    // the browser deletes its cookie with this name, path and domain

  std::string to_set_cookie() const;  // the value of a Set-Cookie header
};

}  // namespace http
