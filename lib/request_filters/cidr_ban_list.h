#pragma once
#include <filesystem>
#include <string_view>
#include <vector>

#include "lib/http_server/http_server.h"

// Ranges of IPv4 and IPv6 addresses.
class CidrSet {
 public:
  // "10.1.0.0/16", "2001:db8::/32", or one address alone. An entry that is neither is an error.
  static Result<CidrSet> parse(const std::vector<std::string>& entries);
  bool contains(std::string_view ip_address) const;

 private:
  using Address = unsigned __int128;  // an IPv4 address counts as the IPv6 address ::ffff:a.b.c.d
  struct Range {
    Address first, last;
  };
  static std::optional<Address> parse_address(std::string_view text);
  static std::optional<Range> parse_range(std::string_view text);
  std::vector<Range> ranges_;  // in order, none touching another
};

// Reads a list file of ranges.
Result<CidrSet> read_cidr_file(const std::filesystem::path& path);

// Answers 403 to clients whose address lies in one of the ranges.
http::Middleware banned_cidr_filter(CidrSet bans);
