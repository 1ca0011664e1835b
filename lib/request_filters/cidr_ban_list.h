#pragma once
#include <filesystem>
#include <string_view>
#include <vector>

#include "lib/http_server/http_server.h"

// A set of IPv4 and IPv6 address ranges.
class CidrSet {
 public:
  // Accepts entries such as "10.1.0.0/16", "2001:db8::/32", and single addresses. Any other entry is an error.
  static Result<CidrSet> parse(const std::vector<std::string>& entries);
  bool contains(std::string_view ip_address) const;

 private:
  using Address = unsigned __int128;  // an IPv4 address counts as the IPv6 address ::ffff:a.b.c.d
  struct Range {
    Address first, last;
  };
  static std::optional<Address> parse_address(std::string_view text);
  static std::optional<Range> parse_range(std::string_view text);
  std::vector<Range> ranges_;  // sorted and without overlaps
};

// Reads the ranges from a list file.
Result<CidrSet> read_cidr_file(const std::filesystem::path& path);

// Responds with 403 if the client's address is in one of the ranges.
http::Middleware banned_cidr_filter(CidrSet bans);
