/*
 * Turns the head of a request into the fields of a Request and a Framing, which says where the
 * body ends and whether the connection stays open. parse_head() takes the request line first,
 * since the rules for some headers depend on the HTTP version found there. Then it checks and
 * stores the headers one by one, and gives up with an HTTP status at the first fault.
 */
#include "lib/http_server/head.h"

#include <charconv>

namespace http {

namespace {

constexpr auto token_characters = [] {
  std::array<bool, 256> allowed{};
  for (unsigned c = '0'; c <= '9'; ++c) allowed[c] = true;
  for (unsigned c = 'a'; c <= 'z'; ++c) allowed[c] = allowed[c - 32] = true;
  for (unsigned char c : std::string_view("!#$%&'*+-.^_`|~")) allowed[c] = true;
  return allowed;
}();

bool is_control(unsigned char c) { return (c < ' ' && c != '\t') || c == 127; }

// Parses a line such as "GET /path?query HTTP/1.1". Returns 0, or the HTTP status to reject the request with.
int parse_request_line(std::string_view line, Request& request, Framing& framing) {
  auto first = line.find(' '), last = line.rfind(' ');
  if (first == line.npos || first == last) return 400;
  auto method = line.substr(0, first), target = line.substr(first + 1, last - first - 1),
       version = line.substr(last + 1);
  if (!is_token(method) || target.empty()) return 400;
  // Since the line is split at its first and last space, further spaces end up in the target and
  // are refused here.
  if (std::ranges::any_of(target, [](unsigned char c) { return c <= ' ' || c == 127; })) return 400;
  if (version != "HTTP/1.1" && version != "HTTP/1.0") return version.starts_with("HTTP/") ? 505 : 400;
  framing.is_http_1_0 = version == "HTTP/1.0";
  framing.keep_alive = !framing.is_http_1_0;

  request.method = method;
  request.target = target;
  if (target.front() != '/' && target != "*") {  // "http://host/path", as in requests to proxies
    auto host = target.find("://");
    if (host == target.npos) return 400;
    auto path = target.find_first_of("/?", host + 3);
    target = path == target.npos ? "/" : target.substr(path);
  }
  auto question = std::min(target.find('?'), target.size());
  request.path = question == 0 ? "/" : target.substr(0, question);
  request.query = target.substr(std::min(question + 1, target.size()));
  return 0;
}

bool note_length(std::string_view value, Framing& framing) {
  uint64_t length;
  auto [end, error] = std::from_chars(value.begin(), value.end(), length);
  // A second Content-Length is refused even if it repeats the first, and so are signs, trailing
  // text and numbers beyond 64 bits.
  if (error != std::errc() || end != value.end() || framing.length) return false;
  framing.length = length;
  return true;
}

// Returns false if the request must be rejected. Comparing the length of the name first spares
// most headers a comparison of text.
bool note_framing(std::string_view name, std::string_view value, Framing& framing) {
  switch (name.size()) {
    case 6:
      return !equals_ignoring_case(name, "Expect") ||
             (framing.expects_continue = equals_ignoring_case(value, "100-continue"));
    case 10:
      if (equals_ignoring_case(name, "Connection"))
        each_word(value, [&](std::string_view word) {
          if (equals_ignoring_case(word, "close")) framing.keep_alive = false;
          if (equals_ignoring_case(word, "keep-alive") && framing.is_http_1_0) framing.keep_alive = true;
        });
      return true;
    case 14: return !equals_ignoring_case(name, "Content-Length") || note_length(value, framing);
    case 17:
      if (!equals_ignoring_case(name, "Transfer-Encoding")) return true;
      if (framing.chunked || framing.is_http_1_0) return false;
      // Another coding is refused, even in a list such as "gzip, chunked".
      return framing.chunked = equals_ignoring_case(value, "chunked");
    default: return true;
  }
}

}  // namespace

bool is_token(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](unsigned char c) { return token_characters[c]; });
}

std::expected<Framing, int> parse_head(std::string_view head, Request& request) {
  Framing framing;
  // The head must end with an empty line, because two bytes are removed after each line without
  // looking for them.
  auto next_line = [&] {
    auto line = head.substr(0, head.find("\r\n"));
    head.remove_prefix(line.size() + 2);
    return line;
  };
  if (int status = parse_request_line(next_line(), request, framing)) return std::unexpected(status);
  for (auto line = next_line(); !line.empty(); line = next_line()) {
    auto colon = line.find(':');
    if (colon == line.npos || !is_token(line.substr(0, colon))) return std::unexpected(400);
    auto name = line.substr(0, colon), value = trim_blanks(line.substr(colon + 1));
    if (std::ranges::any_of(value, is_control) || !note_framing(name, value, framing)) return std::unexpected(400);
    request.headers.add(name, std::string(value));
  }
  // With both, it would be ambiguous where the body ends. They can come in either order, so this
  // waits until the headers are read.
  if (framing.chunked && framing.length) return std::unexpected(400);
  if (request.headers.all("Host").size() > 1) return std::unexpected(400);
  return framing;
}

}  // namespace http
