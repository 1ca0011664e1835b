#pragma once
#include <string_view>
#include <vector>

#include "lib/http/headers.h"

namespace http {

// The values of all cookies of that name, as sent. Browsers send one for each domain that fits, the oldest first.
std::vector<std::string_view> find_cookies(const Headers& headers, std::string_view name);

}  // namespace http
