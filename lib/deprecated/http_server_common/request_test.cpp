/*
 * Checks the functions on requests that are built in memory, without a server. Most tests are
 * tables of inputs and expected results. Many rows are deliberately malformed, because such text
 * must come back unchanged or count as absent rather than cause a failure.
 */
#include "lib/deprecated/http_server_common/request.h"

#include <gtest/gtest.h>

static http::Request request_from(std::string peer, http::Headers headers) {
  http::Request request;
  request.peer_address = std::move(peer);
  request.headers = std::move(headers);
  return request;
}

TEST(RequestIp, IsTheFirstForwardedAddressOrThePeer) {
  // The rows show the order of the sources. X-Forwarded-For wins over Forwarded, its name may be
  // in lower case, and empty entries are skipped. If it has no entries, or a single byte such as
  // \x80, it is passed over as a whole. A text of 300 characters is cut to 255.
  const std::tuple<std::string, http::Headers, std::string> cases[] = {
      {"10.0.0.7:51200", {}, "10.0.0.7"},
      {"[2001:db8::7]:51200", {}, "2001:db8::7"},
      {"[::ffff:10.0.0.7]:51200", {}, "10.0.0.7"},
      {"", {}, ""},
      {"10.0.0.7:1", {{"x-forwarded-for", " , 1.2.3.4 , 5.6.7.8"}, {"Forwarded", "9.9.9.9"}}, "1.2.3.4"},
      {"10.0.0.7:1", {{"X-Forwarded-For", " ,"}, {"Forwarded", "9.9.9.9, 8.8.8.8"}}, "9.9.9.9"},
      {"10.0.0.7:1", {{"X-Forwarded-For", "1.2.3.4\x80"}}, "10.0.0.7"},
      {"10.0.0.7:1", {{"X-Forwarded-For", std::string(300, 'x')}}, std::string(255, 'x')},
  };
  for (const auto& [peer, headers, expected] : cases) EXPECT_EQ(get_request_ip(request_from(peer, headers)), expected);
}

TEST(RequestIp, IsPlainInWhateverFormItIsSent) {
  const std::pair<std::string, std::string> cases[] = {
      {"::ffff:3.18.12.63", "3.18.12.63"},
      {"::FFFF:0312:0c3f", "3.18.12.63"},
      {"3.18.12.63:51234", "3.18.12.63"},
      {"[::ffff:3.18.12.63]:51234", "3.18.12.63"},
      {"::ffff:3.18.12.63:51234", "3.18.12.63"},
      {"2001:0DB8:0:0:0:0:0:1", "2001:db8::1"},
      {"2001:db8::1:443", "2001:db8::1:443"},
      {"[2001:db8::1]:443", "2001:db8::1"},
      {"[2001:db8::1]", "2001:db8::1"},
      {"fe80::1%eth0", "fe80::1"},
      {"::1", "::1"},
  };
  // The second entry checks that the rest of the list has no influence.
  for (const auto& [sent, plain] : cases)
    EXPECT_EQ(get_request_ip(request_from("10.0.0.7:1", {{"X-Forwarded-For", sent + ", 5.6.7.8"}})), plain) << sent;
  // None of these is an address even after stripping, so the result is the text as sent:
  // "unknown:80" keeps its port, and "[]" its brackets.
  for (std::string other : {"unknown", "unknown:80", "for=1.2.3.4:80", "1.2.3.4:", "1.2.3.4:99999", "1.2.3:80", "[",
                            "[]", ":", "%", "2001:db8::1::2"})
    EXPECT_EQ(get_request_ip(request_from("10.0.0.7:1", {{"X-Forwarded-For", other}})), other);
}

TEST(RequestIp, CountsPerNetworkForIpv6) {
  // The second and third address differ only in the lower 64 bits and share a key. The fourth
  // belongs to the neighbouring network and gets its own.
  const std::pair<const char*, const char*> cases[] = {
      {"10.0.0.7", "10.0.0.7"},
      {"2001:db8:1:2::7", "2001:db8:1:2::/64"},
      {"2001:DB8:1:2:ffff:ffff:ffff:ffff", "2001:db8:1:2::/64"},
      {"2001:db8:1:3::7", "2001:db8:1:3::/64"},
      {"::ffff:10.0.0.7", "10.0.0.7"},
      {"::ffff:a00:7", "10.0.0.7"},
      {"10.0.0.7:51200", "10.0.0.7:51200"},
      {"unknown", "unknown"},
      {"", ""},
  };
  for (const auto& [address, client] : cases) EXPECT_EQ(client_key_of_address(address), client);
}

TEST(RequestHeaders, AreAbsentUnlessPrintable) {
  auto request =
      request_from("", {{"Host", "Example.com:80"}, {"User-Agent", "caf\xc3\xa9"}, {"Empty", ""}, {"Tab", "a\tb"}});
  EXPECT_EQ(get_request_host(request), "Example.com:80");
  EXPECT_EQ(get_request_user_agent(request), std::nullopt);
  // An empty header is present, unlike a missing one.
  EXPECT_EQ(get_request_header_optional(request, "empty"), "");
  EXPECT_EQ(get_request_header_optional(request, "tab"), "a\tb");
  EXPECT_EQ(get_request_header_optional(request, "absent"), std::nullopt);
}

TEST(RequestOrigin, IsParsedUnlessAbsent) {
  // Reduces the three outcomes to one text: "error" for a failure, "none" for an absent origin, or
  // else the host.
  auto host_of = [](http::Headers headers) -> std::string {
    auto origin = get_request_origin_uri(request_from("", std::move(headers)));
    if (!origin) return "error";
    return *origin ? (*origin)->host : "none";
  };
  EXPECT_EQ(host_of({{"Origin", "https://WWW.Example.com:444"}}), "www.example.com");
  EXPECT_EQ(host_of({{"Origin", "null"}}), "null");
  EXPECT_EQ(host_of({{"Origin", ""}}), "none");
  EXPECT_EQ(host_of({}), "none");
  EXPECT_EQ(host_of({{"Origin", "https://"}}), "error");
  // This fails because of the bytes of the é, before the URL is parsed.
  EXPECT_EQ(host_of({{"Origin", "https://caf\xc3\xa9.example"}}), "error");
}
