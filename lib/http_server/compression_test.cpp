/*
 * Runs the compression middleware with handlers that return fixed responses, without a server or a
 * socket. The first test checks which encoding is chosen, and decodes the result to see that it
 * still holds the same bytes. The second lets the middleware produce encoded bodies, then checks
 * how the reader of request bodies treats them when they are whole, cut short or over a limit.
 */
#include <gtest/gtest.h>

#include <random>

#include "lib/http_server/http_server.h"

// Decodes the body of a response, with the reader of request bodies.
static std::string decoded(const http::Response& response) {
  http::Request request;
  request.headers = {{"Content-Encoding", std::string(response.headers.get("Content-Encoding").value_or("identity"))}};
  request.given_body = response.body;
  return request.read_body(10'000'000).value_or("undecodable");
}

TEST(HttpCompression, UsesThePreferredEncodingIfItSavesSpace) {
  std::string text;
  // About 79 KB in the end, which is more than the 16 KiB that are encoded without offloading.
  for (int i = 0; i < 5000; ++i) text += fmt::format("{{\"number\":{}}},", i);
  std::string noise(5000, '\0');
  // The fixed seed gives the same noise in each run. At 5000 bytes it is long enough to be
  // encoded, but doesn't shrink, so the plain body must come back.
  std::mt19937 random(1);
  for (char& c : noise) c = static_cast<char>(random());

  struct Case {
    std::string_view accepted, type;
    std::string body;
    std::string_view encoding;
    // False if the size or type alone rules out compression, so that Accept-Encoding has no
    // influence.
    bool varies = true;
  };
  const Case cases[] = {
      {"gzip, deflate, br, zstd", "application/json", text, "zstd"},
      {"gzip, deflate, br", "text/html; charset=utf-8", text, "br"},
      {"GZIP;q=0.8, br;q=0.2", "application/json", text, "gzip"},
      {"*", "image/svg+xml", text, "zstd"},
      {"*;q=0.5, zstd;q=0", "application/json", text, "br"},
      {"zstd;q=0, br; q=0.0, identity", "application/json", text, ""},
      {"", "application/json", text, ""},
      {"br", "text/plain", noise, ""},
      {"br", "text/plain", "short", "", false},
      {"br", "image/png", text, "", false},
  };
  for (const Case& c : cases) {
    http::Request request;
    request.headers = {{"Accept-Encoding", std::string(c.accepted)}};
    auto response = http::compression()(request, [&](http::Request&) {
      return http::Response{.headers = {{"Content-Type", std::string(c.type)}}, .body = c.body};
    });
    EXPECT_EQ(response.headers.get("Content-Encoding").value_or(""), c.encoding) << c.accepted << ' ' << c.type;
    EXPECT_EQ(response.headers.get("Vary").has_value(), c.varies) << c.accepted << ' ' << c.type;
    EXPECT_TRUE(decoded(response) == c.body) << c.accepted << ' ' << c.type;
    EXPECT_LE(response.body.size(), c.encoding.empty() ? c.body.size() : c.body.size() / 2) << c.accepted;
  }
}

TEST(HttpCompression, RejectsTruncatedBrokenAndTooLargeBodies) {
  const std::string zeros(250'000, '\0'), too_many(300'000, '\0');
  for (std::string encoding : {"zstd", "br", "gzip"}) {
    auto pack = [&](const std::string& text) {
      http::Request request;
      request.headers = {{"Accept-Encoding", encoding}};
      return http::compression()(request,
                                 [&](http::Request&) {
                                   return http::Response{.headers = {{"Content-Type", "text/plain"}}, .body = text};
                                 })
          .body;
    };
    auto bomb = pack(zeros);
    ASSERT_LT(bomb.size(), 400) << encoding;

    auto read = [&](std::string body, size_t limit) {
      http::Request request;
      request.headers = {{"Content-Encoding", encoding}};
      request.given_body = std::move(body);
      auto result = request.read_body(limit);
      return result ? "fine" : result.error().message;
    };
    EXPECT_EQ(read(bomb, zeros.size()), "fine") << encoding;
    // One byte below the decoded size, which shows that the limit is exact and applies to decoded
    // bytes: the packed body has fewer than 400.
    EXPECT_EQ(read(bomb, zeros.size() - 1), "The body is larger than 249999 bytes") << encoding;
    EXPECT_EQ(read(bomb, 1000), "The body is larger than 1000 bytes") << encoding;
    // 300,000 bytes are below this limit of 1 MiB, so the error comes from a separate limit on
    // decompression, which 250,000 bytes still pass.
    EXPECT_EQ(read(pack(too_many), 1 << 20), "The body is too large after decompression") << encoding;
    EXPECT_EQ(read(bomb.substr(0, bomb.size() - 1), zeros.size()), "The compressed body is incomplete") << encoding;
    EXPECT_EQ(read(std::string(20, '\xff'), 1000), "The body does not match its Content-Encoding header") << encoding;
    // No bytes at all count as a valid body, unlike a truncated one.
    EXPECT_EQ(read("", 1000), "fine") << encoding;
  }
  http::Request request;
  request.headers = {{"Content-Encoding", "gzip, br"}};
  // There is no body, so the limit of 10 can't be the cause.
  EXPECT_EQ(request.read_body(10).error().message, "Unsupported content encoding: gzip, br");
}
