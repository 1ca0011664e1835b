#pragma once
#include <set>
#include <string>
#include <string_view>

#include "lib/text/text.h"

// A key with which this system's own workers authenticate themselves.
struct InternalApiKey {
  std::string text;
  auto operator<=>(const InternalApiKey&) const = default;

  static std::set<InternalApiKey> parse_comma_separated_list(std::string_view list) {
    std::set<InternalApiKey> keys;
    for (auto key : comma_separated(list)) keys.insert({std::string(key)});
    return keys;
  }
};
