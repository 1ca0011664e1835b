/*
 * Tests the filters by sending requests through them to a handler that accepts everything, and
 * tests the address ranges directly. The last test reads list files from relative paths, so it
 * depends on the working directory.
 */
#include <gtest/gtest.h>

#include "lib/request_filters/cidr_ban_list.h"
#include "lib/request_filters/disabled_endpoints.h"
#include "lib/request_filters/ip_ban_list.h"

// Returns 200 if the filter passed the request on, since the inner handler always answers that.
// Any other status comes from the filter.
static int status_of(const http::Middleware& filter, std::string peer, std::string method = "GET",
                     std::string path = "/") {
  auto handler = http::wrap({filter}, [](http::Request&) { return http::Response{.status = 200}; });
  http::Request request;
  request.method = std::move(method);
  request.path = std::move(path);
  request.peer_address = std::move(peer);
  return handler(request).status;
}

TEST(BannedIpFilter, RejectsAddressesOfEverySetAndFollowsChanges) {
  IpBanList bans;
  auto filter = banned_ip_filter(bans);
  // The filter was made while the list was still empty, so the later results show that it shares
  // the list's state.
  EXPECT_EQ(status_of(filter, "1.2.3.4:1"), 200);
  bans.add_set("file", {"1.2.3.4"});
  bans.add_set("database", {"5.6.7.8"});
  EXPECT_EQ(status_of(filter, "1.2.3.4:1"), 403);
  EXPECT_EQ(status_of(filter, "5.6.7.8:1"), 403);
  bans.add_set("database", {"9.9.9.9"});
  EXPECT_EQ(status_of(filter, "5.6.7.8:1"), 200);
  bans.add_set("database", {"::ffff:5.6.7.8", "9.9.9.9:51200", "2001:DB8:0::7"});  // as logs contain them
  for (auto peer : {"5.6.7.8:1", "9.9.9.9:1", "[2001:db8::7]:1"}) EXPECT_EQ(status_of(filter, peer), 403) << peer;
}

TEST(CidrSet, ContainsTheAddressesOfItsRanges) {
  auto set = CidrSet::parse(
      {"10.1.0.0/16", "10.1.2.0/24", "192.168.7.9/30", "8.8.8.8", "2001:db8::/33", "::1", "224.0.0.0/4"});
  ASSERT_TRUE(set);
  for (auto inside : {"10.1.0.0", "10.1.2.3", "10.1.255.255", "192.168.7.8", "192.168.7.11", "8.8.8.8",
                      "2001:db8:7fff::1", "::1", "::ffff:10.1.2.3", "239.255.255.255"})
    EXPECT_TRUE(set->contains(inside)) << inside;
  // Most of these lie just beyond the end of a range: 2001:db8::/33 ends right before
  // 2001:db8:8000::. The last four aren't addresses and must count as not contained.
  for (auto outside : {"10.0.255.255", "10.2.0.0", "192.168.7.12", "8.8.8.9", "2001:db8:8000::", "::2", "240.0.0.0", "",
                       "10.1", "for=10.1.2.3", "unknown"})
    EXPECT_FALSE(set->contains(outside)) << outside;
  EXPECT_TRUE(CidrSet::parse({"0.0.0.0/0"})->contains("255.1.2.3"));
  // An IPv4 prefix of 0 leaves 32 host bits, so it covers the IPv4 addresses but no other IPv6
  // address.
  EXPECT_FALSE(CidrSet::parse({"0.0.0.0/0"}).value().contains("2001:db8::1"));
  EXPECT_TRUE(CidrSet::parse({"::/0"})->contains("2001:db8::1"));
}

TEST(CidrSet, RejectsInvalidEntries) {
  for (auto entry : {"10.0.0.0/33", "10.0.0.0/", "10.0.0.0/-1", "10.0.0.0/8x", "::/129", "10.0.0", "example.com", "/8"})
    EXPECT_FALSE(CidrSet::parse({entry})) << entry;
}

TEST(DisabledEndpoints, AreSwitchedOffByMethodAndPattern) {
  // The two POST entries differ only in the placeholder's name and end up as one route.
  auto filter = disabled_endpoint_filter({"POST /v1/tts/{model_token}", "POST /v1/tts/{token}", "/v1/news"});
  ASSERT_TRUE(filter);
  EXPECT_EQ(status_of(*filter, "", "POST", "/v1/tts/TM:1"), 503);
  EXPECT_EQ(status_of(*filter, "", "POST", "/v1/%74ts/TM:1"), 503) << "the router treats it as the same path";
  EXPECT_EQ(status_of(*filter, "", "GET", "/v1/tts/TM:1"), 200);
  // A placeholder stands for one segment, so a longer path is a different endpoint.
  EXPECT_EQ(status_of(*filter, "", "POST", "/v1/tts/TM:1/more"), 200);
  EXPECT_EQ(status_of(*filter, "", "GET", "/v1/news"), 503);
  EXPECT_EQ(status_of(*filter, "", "DELETE", "/v1/news"), 503);
  EXPECT_FALSE(disabled_endpoint_filter({"POST"}));
}

TEST(RequestFilters, CanReadTheListsThatAreDeployedWithTheServer) {
  EXPECT_TRUE(read_cidr_file("includes/container_includes/banned_cidrs.txt"));
  EXPECT_TRUE(read_disabled_endpoint_filter("includes/container_includes/disabled_endpoints.txt"));
}
