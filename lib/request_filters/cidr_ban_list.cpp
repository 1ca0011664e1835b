/*
 * Turns address ranges into sorted, merged intervals of 128-bit numbers, so that a lookup takes
 * one binary search, and builds a middleware on top. Entries and client addresses go through the
 * same conversion, which makes them comparable. One bad entry fails the whole list, whereas an
 * unreadable address at lookup counts as not contained.
 */
#include "lib/request_filters/cidr_ban_list.h"

#include <arpa/inet.h>

#include <charconv>

#include "lib/deprecated/http_server_common/request.h"
#include "lib/files/list_file.h"
#include "lib/request_filters/refusal.h"

// The length is given because the text starts with null bytes, where a plain literal would end.
static constexpr std::string_view mapped_ipv4_prefix("\0\0\0\0\0\0\0\0\0\0\xff\xff", 12);

std::optional<CidrSet::Address> CidrSet::parse_address(std::string_view text) {
  unsigned char bytes[16];
  std::ranges::copy(mapped_ipv4_prefix, bytes);
  std::string address(text);
  // The IPv4 attempt fills only the four bytes after the prefix, while the IPv6 attempt overwrites
  // all sixteen.
  if (inet_pton(AF_INET, address.c_str(), bytes + 12) != 1 && inet_pton(AF_INET6, address.c_str(), bytes) != 1)
    return std::nullopt;
  Address number = 0;
  // The first byte becomes the most significant, so numbers sort like addresses.
  for (auto byte : bytes) number = number << 8 | byte;
  return number;
}

std::optional<CidrSet::Range> CidrSet::parse_range(std::string_view text) {
  auto slash = text.find('/');
  auto address = parse_address(text.substr(0, slash));
  if (!address) return std::nullopt;
  if (slash == text.npos) return Range{*address, *address};

  int family_bits = text.contains(':') ? 128 : 32, prefix_bits = 0;
  auto digits = text.substr(slash + 1);
  auto [end, error] = std::from_chars(digits.begin(), digits.end(), prefix_bits);
  if (error != std::errc() || end != digits.end() || prefix_bits < 0 || prefix_bits > family_bits) return std::nullopt;
  int host_bits = family_bits - prefix_bits;
  auto host_mask = host_bits == 128 ? ~Address(0) : (Address(1) << host_bits) - 1;
  return Range{*address & ~host_mask, *address | host_mask};
}

Result<CidrSet> CidrSet::parse(const std::vector<std::string>& entries) {
  std::vector<Range> ranges;
  for (const auto& entry : entries) {
    auto range = parse_range(entry);
    if (!range) return fail("not an IP address or CIDR range: " + quoted_text(entry));
    ranges.push_back(*range);
  }
  std::ranges::sort(ranges, {}, &Range::first);
  CidrSet set;
  for (const auto& range : ranges) {
    if (!set.ranges_.empty() && range.first <= set.ranges_.back().last)
      set.ranges_.back().last = std::max(set.ranges_.back().last, range.last);
    else set.ranges_.push_back(range);
  }
  return set;
}

bool CidrSet::contains(std::string_view ip_address) const {
  if (ranges_.empty()) return false;
  auto address = parse_address(ip_address);
  if (!address) return false;
  // Finds the first range that starts after the address. As ranges don't overlap, only the one
  // before it can contain the address.
  auto after = std::ranges::upper_bound(ranges_, *address, {}, &Range::first);
  return after != ranges_.begin() && *address <= std::prev(after)->last;
}

Result<CidrSet> read_cidr_file(const std::filesystem::path& path) { return CidrSet::parse(TRY(read_list_file(path))); }

http::Middleware banned_cidr_filter(CidrSet bans) {
  return [bans = std::move(bans)](http::Request& request, const http::Handler& next) {
    return bans.contains(get_request_ip(request)) ? refusal(403, "address is banned") : next(request);
  };
}
